import { lstat, opendir, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import type { CacheUsage } from '../../../../bridges/youtube-downloads.ts';
import { errorCode } from '../../../../shared/failure.ts';
import { mediaPathKey } from '../../../store/media-path-key.ts';
import { isFingerprint, ownedVideo, readMarker } from './ownership-marker.ts';

/** Where saved media lies. */
export interface CachePlaces {
  readonly videos: string;
  readonly karaFun: string;
  readonly partyTyme: string;
}

const MOST_ENTRIES = 100_000;
const ACCOUNT = /^[\da-f]{64}$/;
const KIT = /^(?:catalog|community)-\d{1,12}-(?:current|[a-f\d]{32})(?:-[a-f\d-]{36})?\.kit$/;
const PARTY_TYME_VIDEO = /^[1-9]\d{0,11}\.mp4$/;

type Kind = 'videos' | 'lyricKits';

/** What our own files take. Others that lie there don't count, and what can't be read makes it `partial`. */
export async function cacheUsage({ videos, karaFun, partyTyme }: CachePlaces): Promise<CacheUsage> {
  const found = { bytes: 0, videos: 0, lyricKits: 0, partial: false };
  let entries = 0;

  const count = async (path: string, kind: Kind, isOurs: (bytes: number) => Promise<boolean>) => {
    const status = await lstat(path);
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
      if (mediaPathKey(await realpath(folder)) !== mediaPathKey(folder)) throw new Error('A link leads there.');
      for await (const entry of await opendir(folder)) {
        entries += 1;
        if (entries > MOST_ENTRIES) throw new Error('There are too many.');
        const path = join(folder, entry.name);
        if (entry.name.startsWith('.')) continue;
        if (levels > 0 && entry.isDirectory()) await walk(path, levels - 1, look);
        if (levels === 0 && entry.isFile()) await look(path, entry.name, folder);
      }
    } catch (error) {
      if (errorCode(error) !== 'ENOENT') found.partial = true;
    }
  };

  const countVideo = (path: string, name: string) =>
    /\.mp4$/i.test(name) ? count(path, 'videos', async () => (await ownedVideo(path)) !== null) : undefined;
  const ofAccount = (parent: string) => ACCOUNT.test(parent.slice(-64));

  const root = await realRoot(videos);
  await walk(join(root, 'karaokenerds', 'Brands'), 2, countVideo);
  await walk(join(root, 'youtube'), 1, countVideo);
  await walk(await realRoot(karaFun), 1, (path, name, parent) =>
    KIT.test(name) && ofAccount(parent) ? count(path, 'lyricKits', async () => true) : undefined,
  );
  await walk(await realRoot(partyTyme), 1, (path, name, parent) =>
    PARTY_TYME_VIDEO.test(name) && ofAccount(parent)
      ? count(path, 'videos', async (size) => {
          const manifest = await readMarker(`${path}.json`);
          return (
            manifest?.bytes === size && typeof manifest.contentKey === 'string' && isFingerprint(manifest.fingerprint)
          );
        })
      : undefined,
  );
  return found;
}

/** A home folder may lie behind a link. */
function realRoot(path: string): Promise<string> {
  return realpath(path).catch(() => path);
}
