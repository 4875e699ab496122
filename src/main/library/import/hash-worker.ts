import { createHash } from 'node:crypto';
import { closeSync, fstatSync, lstatSync, openSync, readSync } from 'node:fs';
import { parentPort } from 'node:worker_threads';
import { type FileIdentity, identityOf, sameIdentity } from '../../../machine/file-identity.ts';
import { errorCode } from '../../../shared/failure.ts';

export type HashFailure = 'missing' | 'permission' | 'unavailable' | 'empty' | 'not-file' | 'changed' | 'unknown';

export type HashWorkerMessage =
  | { readonly type: 'progress'; readonly read: number; readonly total: number }
  | { readonly type: 'done'; readonly hash: string; readonly read: number; readonly total: number }
  | { readonly type: 'error'; readonly reason: HashFailure };

class HashStopped extends Error {
  readonly reason: HashFailure;

  constructor(reason: HashFailure) {
    super(reason);
    this.reason = reason;
  }
}

const BLOCK_BYTES = 1024 * 1024;
const PROGRESS_BYTES = 8 * 1024 * 1024;
const PROGRESS_MS = 150;

function hashFile(path: string): void {
  const start = identityAt(path);
  if (start === null) throw new HashStopped('not-file');
  if (!Number.isSafeInteger(start.size) || start.size < 1) throw new HashStopped('empty');
  const file = openSync(path, 'r');
  try {
    const isUnchanged = () => sameIdentity(identityOf(fstatSync(file, { bigint: true })), start);
    if (!isUnchanged()) throw new HashStopped('changed');
    const { hash, read } = hashBlocks(file, start.size);
    if (read !== start.size || !isUnchanged() || !sameIdentity(identityAt(path), start)) {
      throw new HashStopped('changed');
    }
    post({ type: 'done', hash, read, total: start.size });
  } finally {
    closeSync(file);
  }
}

/** Stops early when the file turns out longer than it was: it could grow for ever. */
function hashBlocks(file: number, total: number): { readonly hash: string; readonly read: number } {
  const hash = createHash('sha256');
  const block = Buffer.allocUnsafeSlow(Math.min(BLOCK_BYTES, total + 1));
  let read = 0;
  let posted = { read: 0, at: Number.NEGATIVE_INFINITY };
  post({ type: 'progress', read, total });
  while (read <= total) {
    const length = readSync(file, block);
    if (length === 0) break;
    hash.update(block.subarray(0, length));
    read += length;
    const now = performance.now();
    if (read - posted.read >= PROGRESS_BYTES || now - posted.at >= PROGRESS_MS) {
      post({ type: 'progress', read, total });
      posted = { read, at: now };
    }
  }
  return { hash: hash.digest('hex'), read };
}

function identityAt(path: string): FileIdentity | null {
  return identityOf(lstatSync(path, { bigint: true }));
}

function failureOf(error: unknown): HashFailure {
  if (error instanceof HashStopped) return error.reason;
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

function post(message: HashWorkerMessage): void {
  parentPort?.postMessage(message);
}

parentPort?.once('message', (path: string) => {
  try {
    hashFile(path);
  } catch (error) {
    post({ type: 'error', reason: failureOf(error) });
  }
});
