/*
 * Checks on real files in a temporary folder what the cache counts as its own and what it lets go
 * to the trash. `save` writes a video with its ownership marker beside it, `write` a bare file,
 * and each test spoils some of them in one way apiece. The expected sums then show which files
 * were passed over.
 */
import { createHash } from 'node:crypto';
import {
  appendFileSync,
  linkSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { fingerprintMedia } from '../../../media/fingerprint-media.ts';
import { type TrashCandidate, trashVideos } from './cache-trash.ts';
import { cacheUsage } from './cache-usage.ts';
import { markerOf, markerText } from './ownership-marker.ts';

const VIDEO = 'a video of ours';
const FINGERPRINT = createHash('sha256').update(VIDEO).digest('hex');
const ACCOUNT = 'a'.repeat(64);

let home: string;
beforeEach(() => {
  // The real path, because the system's temporary folder may itself be reached through a link.
  home = realpathSync(mkdtempSync(join(tmpdir(), 'cache-')));
});
afterEach(() => rmSync(home, { recursive: true }));

const write = (place: string, content: string) => {
  const path = join(home, place);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, content);
  return path;
};
/**
 * Fields in `marker` replace or extend those of a valid marker, so a test can spoil just one
 * thing.
 */
const save = (place: string, marker: object = {}) => {
  const path = write(place, VIDEO);
  const text = markerText({ videoId: 'umbrellas17', fingerprint: FINGERPRINT });
  writeFileSync(markerOf(path), JSON.stringify({ ...JSON.parse(text), ...marker }));
  return path;
};

test('only files of ours count, also behind a linked home folder', async () => {
  save('videos/youtube/Lo/a.mp4');
  save('videos/karaokenerds/Brands/oddkey/Lo/b.mp4');
  save('videos/youtube/Lo/format.mp4', { format: 2 });
  save('videos/youtube/Lo/long.mp4', { more: 'x'.repeat(4096) });
  save('videos/youtube/too-high.mp4');
  write('videos/youtube/Lo/own.mp4', VIDEO);
  write(`karafun/${ACCOUNT}/catalog-17-current.kit`, 'kit');
  write('karafun/catalog-17-current.kit', 'kit');
  // The same manifest for three files: "video" has its 5 bytes, "another size" has 12. 019 has the
  // right size too, yet one of these videos at most may count.
  const manifest = JSON.stringify({ bytes: 5, contentKey: 'k', fingerprint: FINGERPRINT });
  for (const [name, content] of [
    ['17', 'video'],
    ['18', 'another size'],
    ['019', 'video'],
  ]) {
    write(`partytyme/${ACCOUNT}/${name}.mp4`, String(content));
    write(`partytyme/${ACCOUNT}/${name}.mp4.json`, manifest);
  }
  const link = `${home}-link`;
  symlinkSync(home, link);
  const at = (name: string) => join(link, name);
  const folders = { videos: () => at('videos'), kept: at };
  try {
    // Two marked videos of 15 bytes, a kit of 3 and a video of 5 make 38 bytes.
    const usage = { bytes: 2 * VIDEO.length + 3 + 5, videos: 3, lyricKits: 1, partial: false };
    expect(await cacheUsage(folders)).toEqual(usage);
    // A linked folder inside the cache isn't followed, unlike a linked home: its video drops out,
    // and `partial` says that the sum is incomplete.
    renameSync(join(home, 'videos/youtube'), join(home, 'elsewhere'));
    symlinkSync(join(home, 'elsewhere'), join(home, 'videos/youtube'));
    expect(await cacheUsage(folders)).toMatchObject({ videos: 2, partial: true });
  } finally {
    rmSync(link);
  }
});

test('only proven videos that nobody needs go to the trash', async () => {
  const paths = ['fine', 'needed', 'changed', 'linked', 'unmarked', 'late'].map((name) =>
    save(`youtube/Lo/${name}.mp4`),
  );
  const [fine = '', needed, changed = '', linked = '', unmarked = '', late] = paths;
  const outside = save('own/Lo/song.mp4');
  appendFileSync(changed, '!');
  // A second name for the same file on the disk, which is enough to keep it.
  linkSync(linked, join(home, 'second-name.mp4'));
  rmSync(markerOf(unmarked));
  async function* candidates(): AsyncIterable<TrashCandidate> {
    for (const path of [...paths, outside, join(home, 'youtube/Lo/gone.mp4')]) {
      yield { media: { id: path, path, fingerprint: FINGERPRINT }, videoId: 'umbrellas17' };
    }
  }
  const trashed: string[] = [];
  let asked = 0;
  const result = await trashVideos(home, candidates(), {
    check: fingerprintMedia,
    mayGo({ media: { path } }) {
      // The first question about this video is answered with yes, the second with no. It stays
      // only if the question is put again before the move.
      if (path === late) asked += 1;
      return path !== needed && asked < 2;
    },
    trashVideo: async ({ media }) => void trashed.push(media.path),
    trashMarker: async (path) => void trashed.push(path),
  });
  expect(trashed).toEqual([fine, markerOf(fine)]);
  // Seven of the eight candidates are on the disk: one moves and six stay. The one that is gone
  // counts nowhere.
  expect(result).toEqual({ moved: 1, kept: 6, failed: 0 });
});
