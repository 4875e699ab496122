import { createHash } from 'node:crypto';
import { closeSync, fstatSync, lstatSync, openSync, readSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { parentPort, workerData } from 'node:worker_threads';
import { askService, ServiceError } from '../../machine/ask-service.ts';
import { identityOf, READ_WITHOUT_LINKS, sameIdentity } from '../../machine/file-identity.ts';
import { isOwnAndPrivate } from '../../machine/private-file.ts';
import { reasonOf } from '../../shared/failure.ts';
import { asUpdateError, DesktopUpdateError, type DesktopUpdateFailure } from './desktop-update-error.ts';

interface Content {
  readonly bytes: number;
  readonly sha256: string;
}

/** `path` is checked, or a new file that is written there. */
export type ArtifactTask =
  | { readonly type: 'check'; readonly path: string; readonly content: Content }
  | { readonly type: 'download'; readonly path: string; readonly content: Content; readonly address: string };

/** False: the file isn't what it should be. */
export type ArtifactAnswer = boolean | { readonly failure: DesktopUpdateFailure; readonly reason: string };

const LONGEST_DOWNLOAD_MS = 10 * 60_000;
const BLOCK_BYTES = 128 * 1024;

async function download(address: string, path: string, { bytes, sha256 }: Content): Promise<boolean> {
  await using file = await open(path, 'wx', 0o600);
  await using reply = await askService({
    address,
    method: 'GET',
    headers: { accept: 'application/octet-stream', 'accept-encoding': 'identity' },
    body: null,
    longestMs: LONGEST_DOWNLOAD_MS,
    signal: null,
    redirects: null,
  });
  if (reply.status !== 200) throw new DesktopUpdateError('unavailable');
  const encoding = reply.headers.get('content-encoding') || 'identity';
  const length = reply.headers.get('content-length');
  if (encoding.toLowerCase() !== 'identity' || (length !== null && Number(length) !== bytes)) return false;
  const hash = createHash('sha256');
  let received = 0;
  await reply.read({ types: null, largest: bytes }, async (part) => {
    hash.update(part);
    received += part.length;
    await file.writeFile(part);
  });
  await file.sync();
  return received === bytes && hash.digest('hex') === sha256;
}

function check(path: string, { bytes, sha256 }: Content): boolean {
  const look = () => lstatSync(path, { bigint: true });
  const found = lstatSync(path, { bigint: true, throwIfNoEntry: false });
  if (!found) return false;
  const before = identityOf(found);
  if (before === null || !isOwnAndPrivate(found)) throw new DesktopUpdateError('cache');
  if (before.size !== bytes) return false;
  const file = openSync(path, READ_WITHOUT_LINKS);
  try {
    const requireUnchanged = () => {
      if (!sameIdentity(identityOf(fstatSync(file, { bigint: true })), before)) throw new DesktopUpdateError('cache');
    };
    requireUnchanged();
    const hash = createHash('sha256');
    const block = Buffer.allocUnsafeSlow(BLOCK_BYTES);
    for (let read = 0; read <= bytes; ) {
      const length = readSync(file, block);
      if (length === 0) break;
      hash.update(block.subarray(0, length));
      read += length;
    }
    requireUnchanged();
    if (!sameIdentity(identityOf(look()), before)) throw new DesktopUpdateError('cache');
    return hash.digest('hex') === sha256;
  } finally {
    closeSync(file);
  }
}

function failureOf(error: unknown): DesktopUpdateFailure {
  if (!(error instanceof ServiceError)) return asUpdateError(error, 'cache').code;
  if (error.reason === 'too-long') return 'cancelled';
  return error.reason === 'length' ? 'artifact' : 'unavailable';
}

const task: ArtifactTask = workerData;
try {
  const isRight =
    task.type === 'check' ? check(task.path, task.content) : await download(task.address, task.path, task.content);
  parentPort?.postMessage(isRight satisfies ArtifactAnswer);
} catch (error) {
  parentPort?.postMessage({ failure: failureOf(error), reason: reasonOf(error) } satisfies ArtifactAnswer);
}
