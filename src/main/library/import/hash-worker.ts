/*
 * Hashes one file for each order that `answerOrders` brings, and tells how far it is. `hashFile`
 * notes the identity of the file before opening it and compares it again before and after
 * `hashBlocks` reads, so a file that was seen to change gets no fingerprint. Failures come back as
 * an answer with a reason and not as an exception, as `failureOf` turns them into one.
 */
import { createHash } from 'node:crypto';
import { closeSync, fstatSync, lstatSync, openSync, readSync } from 'node:fs';
import { type FileIdentity, identityOf, sameIdentity } from '../../../machine/file-identity.ts';
import { answerOrders } from '../../../machine/ready-thread.ts';
import { errorCode } from '../../../shared/failure.ts';

export type HashFailure = 'missing' | 'permission' | 'unavailable' | 'empty' | 'not-file' | 'changed' | 'unknown';

export interface HashProgress {
  readonly read: number;
  readonly total: number;
}

export type HashAnswer = { readonly fingerprint: string } | { readonly reason: HashFailure };

type Tell = (progress: HashProgress) => void;

const BLOCK_BYTES = 1024 * 1024;
const PROGRESS_BYTES = 8 * 1024 * 1024;
const PROGRESS_MS = 150;

function hashFile(path: string, tell: Tell): HashAnswer {
  const start = identityAt(path);
  if (start === null) return { reason: 'not-file' };
  if (!Number.isSafeInteger(start.size) || start.size < 1) return { reason: 'empty' };
  const file = openSync(path, 'r');
  try {
    // Asks the open file and not the path, so another file put in its place just before the
    // opening is noticed.
    const isUnchanged = () => sameIdentity(identityOf(fstatSync(file, { bigint: true })), start);
    if (!isUnchanged()) return { reason: 'changed' };
    const { fingerprint, read } = hashBlocks(file, start.size, tell);
    // The path is asked again too: the open file stays the same when another takes over its name.
    const isWhole = read === start.size && isUnchanged() && sameIdentity(identityAt(path), start);
    return isWhole ? { fingerprint } : { reason: 'changed' };
  } finally {
    closeSync(file);
  }
}

/** Stops early when the file turns out longer than it was: it could grow for ever. */
function hashBlocks(file: number, total: number, tell: Tell): { readonly fingerprint: string; readonly read: number } {
  const hash = createHash('sha256');
  // One byte more than expected, so growth shows: for a total of 1 the block holds 2, and reading
  // 2 ends the loop with `read` above `total`.
  const block = Buffer.allocUnsafeSlow(Math.min(BLOCK_BYTES, total + 1));
  let read = 0;
  // Minus infinity makes the first block due for a report at once.
  let posted = { read: 0, at: Number.NEGATIVE_INFINITY };
  tell({ read, total });
  while (read <= total) {
    const length = readSync(file, block);
    if (length === 0) break;
    hash.update(block.subarray(0, length));
    read += length;
    const now = performance.now();
    if (read - posted.read >= PROGRESS_BYTES || now - posted.at >= PROGRESS_MS) {
      tell({ read, total });
      posted = { read, at: now };
    }
  }
  return { fingerprint: hash.digest('hex'), read };
}

function identityAt(path: string): FileIdentity | null {
  return identityOf(lstatSync(path, { bigint: true }));
}

function failureOf(error: unknown): HashFailure {
  switch (errorCode(error)) {
    case 'ENOENT':
      return 'missing';
    case 'EACCES':
    case 'EPERM':
      return 'permission';
    case 'EIO':
    case 'EBUSY':
    case 'ENODEV':
    case 'ETIMEDOUT':
    case 'ENETUNREACH':
      return 'unavailable';
    default:
      return 'unknown';
  }
}

answerOrders((path: string, tell: Tell): HashAnswer => {
  try {
    return hashFile(path, tell);
  } catch (error) {
    return { reason: failureOf(error) };
  }
});
