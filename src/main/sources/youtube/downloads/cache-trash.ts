import { realpath } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import { type FileIdentity, identityOf, lstatOrNull, sameIdentity } from '../../../../machine/file-identity.ts';
import type { CheckSongFile } from '../../../media/check-song-file.ts';
import { mediaPathKey } from '../../../store/media-path-key.ts';
import type { MediaRow } from '../../../store/media-rows.ts';
import { isOurDownload, markerOf } from './ownership-marker.ts';

export interface TrashCandidate {
  readonly media: MediaRow;
  readonly videoId: string;
}

export interface TrashPorts {
  readonly check: CheckSongFile;
  /** Nothing needs the video now, and nothing else stands in the way. Asked again right before it goes. */
  mayGo(candidate: TrashCandidate): boolean;
  trashVideo(candidate: TrashCandidate): Promise<void>;
  trashMarker(path: string): Promise<void>;
}

export interface TrashResult {
  readonly moved: number;
  /** In use, or not proven to be ours. */
  readonly kept: number;
  readonly failed: number;
}

const LONGEST_CHECK_MS = 15_000;
const PLACE = /^(?:youtube\/[^/]+|karaokenerds\/Brands\/[^/]+\/[^/]+)\/[^/]+\.mp4$/i;

/** Moves videos to the system's trash, each only when it is proven to be our own download of that very recording. */
export async function trashVideos(
  folder: string,
  candidates: AsyncIterable<TrashCandidate>,
  ports: TrashPorts,
): Promise<TrashResult> {
  const result = { moved: 0, kept: 0, failed: 0 };
  const root = await realpath(folder).catch(() => null);
  if (root === null) return result;
  for await (const candidate of candidates) {
    const { path } = candidate.media;
    const place = relative(root, await realpath(path).catch(() => path));
    if (!PLACE.test(place.replaceAll(sep, '/'))) continue;
    try {
      const proof = await prove(join(root, place), candidate, ports);
      if (proof === null || !ports.mayGo(candidate)) {
        result.kept += 1;
        continue;
      }
      await ports.trashVideo(candidate);
      result.moved += 1;
      if (sameIdentity(await soleIdentity(markerOf(path)), proof)) await ports.trashMarker(markerOf(path));
    } catch {
      // The host is told how many, and finds them in the folder.
      result.failed += 1;
    }
  }
  return result;
}

/** Gives the identity of the marker. Null: the video stays. */
async function prove(
  place: string,
  candidate: TrashCandidate,
  { check, mayGo }: TrashPorts,
): Promise<FileIdentity | null> {
  const { media, videoId } = candidate;
  const { path, fingerprint } = media;
  if (!mayGo(candidate) || mediaPathKey(path) !== mediaPathKey(place)) return null;
  if (!(await isOurDownload(media, videoId))) return null;
  const [video, marker] = [await soleIdentity(path), await soleIdentity(markerOf(path))];
  if (video === null || marker === null) return null;
  const content = await check(path, AbortSignal.timeout(LONGEST_CHECK_MS));
  const isSame = content.fingerprint === fingerprint && sameIdentity(content.identity, video);
  return isSame && sameIdentity(await soleIdentity(markerOf(path)), marker) ? marker : null;
}

/** Null: it is gone, or has another name, too, under which somebody may use it. */
async function soleIdentity(path: string): Promise<FileIdentity | null> {
  const status = await lstatOrNull(path);
  return status?.nlink === 1n ? identityOf(status) : null;
}
