import { lstat, open } from 'node:fs/promises';
import { isYouTubeId } from '../../../../domain/songs/streaming-source.ts';
import { type FileIdentity, identityOf, READ_WITHOUT_LINKS, sameIdentity } from '../../../../machine/file-identity.ts';
import { readUnchangedFile } from '../../../../machine/read-file.ts';
import { isRecord } from '../../../../shared/record.ts';
import type { MediaRow } from '../../../store/media-rows.ts';

const MOST_MARKER_BYTES = 4096;
const LEAST_VIDEO_BYTES = 12;
const MOST_VIDEO_BYTES = 2 * 1024 ** 3;

/** What a marker says of the video beside it: we have downloaded and proven it. */
export interface OwnedVideo {
  readonly videoId: string;
  readonly fingerprint: string;
}

export function markerOf(video: string): string {
  return `${video}.qmr.json`;
}

export function markerText({ videoId, fingerprint }: OwnedVideo): string {
  return `${JSON.stringify({ format: 1, provider: 'youtube', videoId, fingerprint })}\n`;
}

/** Null: there is none that we could have written. */
export async function readMarker(path: string): Promise<Readonly<Record<string, unknown>> | null> {
  try {
    const bytes = await readUnchangedFile(path, MOST_MARKER_BYTES);
    const value: unknown = JSON.parse(new TextDecoder('utf-8', { fatal: true }).decode(bytes));
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

/** What stands beside a video, which may have changed since. Null: it isn't ours. */
export async function ownedVideo(video: string): Promise<OwnedVideo | null> {
  const { format, provider, videoId, fingerprint } = (await readMarker(markerOf(video))) ?? {};
  const isOurs = format === 1 && provider === 'youtube' && isYouTubeId(videoId) && isFingerprint(fingerprint);
  return isOurs ? { videoId, fingerprint } : null;
}

/** Whether the marker still tells of the download that this profile has saved there, whatever became of the video. */
export async function isOurDownload({ path, fingerprint }: MediaRow, videoId: string): Promise<boolean> {
  const owned = await ownedVideo(path);
  return owned?.videoId === videoId && owned.fingerprint === fingerprint;
}

export function isFingerprint(value: unknown): value is string {
  return typeof value === 'string' && /^[\da-f]{64}$/.test(value);
}

/** Null: this is no MP4 video of a size that we download. */
export async function mp4Identity(path: string): Promise<FileIdentity | null> {
  const identity = identityOf(await lstat(path, { bigint: true }));
  if (identity === null || identity.size < LEAST_VIDEO_BYTES || identity.size > MOST_VIDEO_BYTES) return null;
  await using file = await open(path, READ_WITHOUT_LINKS);
  const { buffer } = await file.read(Buffer.alloc(LEAST_VIDEO_BYTES), 0, LEAST_VIDEO_BYTES, 0);
  const isSame = sameIdentity(identityOf(await file.stat({ bigint: true })), identity);
  return isSame && buffer.toString('latin1', 4, 8) === 'ftyp' ? identity : null;
}
