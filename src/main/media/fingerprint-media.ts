import { createHash } from 'node:crypto';
import { open } from 'node:fs/promises';
import { setTimeout as delay } from 'node:timers/promises';
import { READ_WITHOUT_LINKS, sameIdentity } from '../../machine/file-identity.ts';
import { errorCode } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { MediaIdentity } from './media-identity.ts';
import { identityAt, identityOfOpen } from './verified-media-file.ts';

export interface MediaFingerprint {
  /** SHA-256 of the whole file in lower-case hexadecimal digits. */
  readonly fingerprint: string;
  /** Of the file after its last byte was read. */
  readonly identity: MediaIdentity;
}

export class MediaChangedError extends Refusal {
  readonly code = 'ERR_MEDIA_CHANGED_DURING_READ';

  constructor() {
    super('The video file changed while it was being checked.');
  }
}

/** Small enough that the main loop can do other things in between. */
const BLOCK_BYTES = 256 * 1024;

/** For a single file that is needed now. Whole folders are hashed by `hashImportFile`, away from the main loop. */
export async function fingerprintMedia(path: string, signal: AbortSignal | null): Promise<MediaFingerprint> {
  refuseWhenCancelled(signal);
  const before = await identityAt(path);
  if (before === null || before.size < 1) throw new Refusal('The video file is unavailable.');
  const file = await open(path, READ_WITHOUT_LINKS);
  try {
    if (!sameIdentity(await identityOfOpen(file), before)) throw new MediaChangedError();
    const hash = createHash('sha256');
    const block = Buffer.allocUnsafe(BLOCK_BYTES);
    for (let length = BLOCK_BYTES; length > 0; ) {
      length = (await file.read(block, 0, BLOCK_BYTES, null)).bytesRead;
      refuseWhenCancelled(signal);
      hash.update(block.subarray(0, length));
    }
    const after = await identityOfOpen(file);
    if (after === null || !sameIdentity(after, before) || !sameIdentity(await identityAt(path), before)) {
      throw new MediaChangedError();
    }
    return { fingerprint: hash.digest('hex'), identity: after };
  } finally {
    await file.close();
  }
}

function refuseWhenCancelled(signal: AbortSignal | null): void {
  if (signal?.aborted) throw new Refusal('Media verification was cancelled.');
}

/** What a drive that wakes up or a sync client that is just finishing can cause. */
const PASSING_FAILURES = new Set([
  'ERR_MEDIA_CHANGED_DURING_READ',
  'ERR_STREAM_PREMATURE_CLOSE',
  'EBUSY',
  'EAGAIN',
  'EIO',
]);
const SETTLING_MS = 200;

export const isPassingFailure = (failure: unknown): boolean => PASSING_FAILURES.has(errorCode(failure));

/** Gives a file that is about to be played a second chance. */
export async function fingerprintPlaybackMedia(
  path: string,
  signal: AbortSignal,
  read: typeof fingerprintMedia = fingerprintMedia,
): Promise<MediaFingerprint> {
  try {
    return await read(path, signal);
  } catch (failure) {
    if (signal.aborted || !isPassingFailure(failure)) throw failure;
  }
  await delay(SETTLING_MS, null, { signal });
  return read(path, signal);
}
