/*
 * Adds up the bytes and the number of videos and lyric kits in the media folders, and only reads
 * while doing so. One recursive walk serves each place: it goes down a fixed number of levels and
 * hands the files at the bottom to a check of name and marker, and what passes is added to one
 * shared result. The walks run one after the other and share one entry counter. A failure ends
 * only the folder it happens in, so the sums found elsewhere still stand.
 */
import { lstat, opendir, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import type { CacheUsage } from '../../../../bridges/youtube-downloads.ts';
import { errorCode } from '../../../../shared/failure.ts';
import type { MediaFolders, Subscription } from '../../../preparation/media-folders.ts';
import { mediaPathKey } from '../../../store/media-path-key.ts';
import { isFingerprint, ownedVideo, readMarker } from './ownership-marker.ts';

const MOST_ENTRIES = 100_000;
const ACCOUNT = /^[\da-f]{64}$/;
const KIT = /^(?:catalog|community)-\d{1,12}-(?:current|[a-f\d]{32})(?:-[a-f\d-]{36})?\.kit$/;
const PARTY_TYME_VIDEO = /^[1-9]\d{0,11}\.mp4$/;

type Kind = 'videos' | 'lyricKits';

interface Recordings {
  readonly kind: Kind;
  /** How their files are named. */
  readonly names: RegExp;
  isWhole(path: string, bytes: number): Promise<boolean>;
}

const RECORDINGS: Readonly<Record<Subscription, Recordings>> = {
  karafun: { kind: 'lyricKits', names: KIT, isWhole: async () => true },
  partytyme: {
    kind: 'videos',
    names: PARTY_TYME_VIDEO,
    // The size in the manifest must equal the size on disk, so a video that was cut short or has
    // no readable manifest isn't counted.
    async isWhole(path, bytes) {
      const manifest = await readMarker(`${path}.json`);
      return (
        manifest?.bytes === bytes && typeof manifest.contentKey === 'string' && isFingerprint(manifest.fingerprint)
      );
    },
  },
};

/** What our own files take. Others that lie there don't count, and what can't be read makes it `partial`. */
export async function cacheUsage(folders: Pick<MediaFolders, 'videos' | 'kept'>): Promise<CacheUsage> {
  const found = { bytes: 0, videos: 0, lyricKits: 0, partial: false };
  // Shared by all walks: once the limit is passed, each later folder stops at its first entry.
  let entries = 0;

  const count = async (path: string, kind: Kind, isOurs: (bytes: number) => Promise<boolean>) => {
    const status = await lstat(path);
    // The cheap checks come first, so a marker is read only for a regular file that isn't empty.
    if (!status.isFile() || status.size === 0 || !(await isOurs(status.size))) return;
    found[kind] += 1;
    found.bytes += status.size;
  };

  /** `look` gets the files that lie so many levels deep, with the name of their folder. */
  const walk = async (
    folder: string,
    levels: number,
    look: (path: string, name: string, parent: string) => unknown,
  ) => {
    try {
      // A folder reached through a link could be counted twice or lie outside the cache.
      if (mediaPathKey(await realpath(folder)) !== mediaPathKey(folder)) throw new Error('A link leads there.');
      for await (const entry of await opendir(folder)) {
        entries += 1;
        if (entries > MOST_ENTRIES) throw new Error('There are too many.');
        const path = join(folder, entry.name);
        if (entry.name.startsWith('.')) continue;
        // With 2 levels at "Brands", only files in "Brands/a/b" are looked at; those higher up are
        // passed over.
        if (levels > 0 && entry.isDirectory()) await walk(path, levels - 1, look);
        if (levels === 0 && entry.isFile()) await look(path, entry.name, folder);
      }
    } catch (error) {
      // A folder that isn't there simply holds nothing.
      if (errorCode(error) !== 'ENOENT') found.partial = true;
    }
  };

  const countVideo = (path: string, name: string) =>
    /\.mp4$/i.test(name) ? count(path, 'videos', async () => (await ownedVideo(path)) !== null) : undefined;
  // `parent` is a whole path, so the test takes its last 64 characters, the length of an account's
  // folder name.
  const ofAccount = (parent: string) => ACCOUNT.test(parent.slice(-64));

  const root = await realRoot(folders.videos());
  await walk(join(root, 'karaokenerds', 'Brands'), 2, countVideo);
  await walk(join(root, 'youtube'), 1, countVideo);
  for (const service of Object.keys(RECORDINGS) as readonly Subscription[]) {
    const { kind, names, isWhole } = RECORDINGS[service];
    await walk(await realRoot(folders.kept(service)), 1, (path, name, parent) =>
      names.test(name) && ofAccount(parent) ? count(path, kind, (bytes) => isWhole(path, bytes)) : undefined,
    );
  }
  return found;
}

/** A home folder may lie behind a link. */
function realRoot(path: string): Promise<string> {
  // The root is resolved before its walk, which would otherwise refuse it as a link. One that
  // can't be resolved goes on as it is, and the walk deals with the failure.
  return realpath(path).catch(() => path);
}
