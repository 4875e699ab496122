/*
 * Fills a profile folder before the app starts, so that a test begins with songs, singers and a
 * queue. Media files are made with ffmpeg, then the show and their fingerprints go into the store,
 * and the settings go into a file beside it. Long songs are repeated from a short part, which
 * keeps the preparation quick.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DEFAULT_SETTINGS } from '../../src/domain/settings/default-settings.ts';
import type { Settings } from '../../src/domain/settings/settings.ts';
import { createInitialState } from '../../src/domain/show/initial-state.ts';
import type { ShowState } from '../../src/domain/show/state.ts';
import type { StreamingSource } from '../../src/domain/songs/library-version.ts';
import { Store } from '../../src/main/store/store.ts';

/**
 * The id also becomes the file's name and decides the pitch of its tone, so it has to be unique
 * within a night.
 */
export interface Song {
  readonly id: string;
  readonly seconds: number;
  /** Of a large picture, without grain. */
  readonly size?: '1280x720' | '1920x1080';
  /** It comes from there, and has no file yet. */
  readonly source?: StreamingSource;
}

export interface KaraokeNight {
  readonly songs: readonly Song[];
  /** Who sings what, in the order of the requests. */
  readonly requests: readonly (readonly [singer: string, song: string])[];
  /**
   * These are laid over the defaults, so a test names only what matters to it.
   */
  readonly settings: Partial<Settings>;
}

/** A profile with songs in its library and requests in its queue. The files lie in its folder "songs". */
export function prepareNight(profile: string, { songs, requests, settings }: KaraokeNight): void {
  mkdirSync(join(profile, 'songs'), { recursive: true });
  // A song from a streaming source appears in the library but gets neither a file nor an entry
  // among the media.
  const own = songs.filter(({ source }) => source === undefined);
  const media = own.map((song) => {
    const path = songFile(profile, song.id);
    makeSong(path, song);
    // The fingerprint is taken from the finished file, so the song has to be made first.
    return { id: song.id, path, fingerprint: createHash('sha256').update(readFileSync(path)).digest('hex') };
  });
  // Somebody with several requests is still one singer. The name serves as the id, too.
  const singers = [...new Set(requests.map(([singer]) => singer))];
  // A request's round counts the singer's requests up to and including it. For Ana, Bo, Ana the
  // rounds are 1, 1, 2 and the orders 1, 2, 3, and the next order is 4.
  const state: ShowState = {
    ...createInitialState('lanterns-night', 'epoch'),
    versions: songs.map(({ id, source }) => ({
      id,
      title: `Song ${id}`,
      artist: 'The Lanterns',
      rating: 'clean',
      ...(source && { source }),
    })),
    singers: singers.map((name) => ({ id: name, name })),
    requests: requests.map(([singerId, versionId], index) => ({
      id: `r${index + 1}`,
      singerId,
      versionId,
      status: 'accepted',
      round: requests.slice(0, index).filter(([singer]) => singer === singerId).length + 1,
      order: index + 1,
    })),
    nextOrder: requests.length + 1,
  };
  const store = new Store(join(profile, 'show.sqlite'));
  store.save(state, media);
  // The app opens the same database afterwards, so it is closed here first.
  store.close();
  // Later entries win: a test can turn the host setup on again through its own settings.
  writeFileSync(
    join(profile, 'settings.json'),
    JSON.stringify({ ...DEFAULT_SETTINGS, hostSetupPending: false, ...settings }),
  );
}

export function songFile(profile: string, id: string): string {
  return join(profile, 'songs', `${id}.mp4`);
}

/**
 * The longest stretch that is really encoded. A song of 300 seconds plays its part 30 times.
 */
const PART_SECONDS = 10;

/** A counting picture, too grainy to be small, with a tone of the song's own. A long one repeats its first seconds. */
export function makeSong(path: string, song: Song): void {
  const { seconds } = song;
  if (seconds <= PART_SECONDS) {
    encodeSong(path, song);
    return;
  }
  // The part keeps the ending .mp4, from which ffmpeg takes the format.
  const part = `${path}.part.mp4`;
  encodeSong(part, { ...song, seconds: PART_SECONDS });
  // The part is repeated without end and cut off at the wanted length. Its streams are copied and
  // not encoded again.
  const repeated = ['-stream_loop', '-1', '-i', part, '-t', String(seconds), '-c', 'copy', '-y', path];
  execFileSync('ffmpeg', ['-v', 'error', ...repeated]);
  rmSync(part);
}

function encodeSong(path: string, { id, seconds, size }: Song): void {
  const source = `testsrc=rate=25:duration=${seconds}:size=`;
  // Without a size the picture is small and gets noise that changes from frame to frame, which
  // compresses badly. With a size it stays plain.
  const picture = size ? source + size : `${source}320x180,noise=alls=60:allf=t`;
  // The letters' codes are added up and give one of 40 pitches from 200 to 590. The id "a" has the
  // code 97, which leaves 17, and so it sounds at 370. Different ids can share a pitch.
  const pitch = 200 + ([...id].reduce((sum, letter) => sum + letter.charCodeAt(0), 0) % 40) * 10;
  execFileSync('ffmpeg', [
    ...['-v', 'error', '-f', 'lavfi', '-i', picture],
    ...['-f', 'lavfi', '-i', `sine=frequency=${pitch}:duration=${seconds}`],
    ...['-c:v', 'libx264', '-preset', 'ultrafast', '-pix_fmt', 'yuv420p', '-c:a', 'aac', '-y', path],
  ]);
}
