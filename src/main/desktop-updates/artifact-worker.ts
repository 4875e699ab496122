/*
 * Runs in a thread of its own, where the synchronous reads of a check hold up nobody else. An
 * order is either a check of a file on disk or a download, and both end in a boolean. What is
 * thrown on the way becomes a code and a reason, because an error of an own class wouldn't survive
 * the way between threads; the asking side makes a DesktopUpdateError of the pair again.
 */
import { createHash } from 'node:crypto';
import { closeSync, fstatSync, lstatSync, openSync, readSync } from 'node:fs';
import { ServiceError } from '../../machine/ask-service.ts';
import { downloadProvenFile, type ProvenContent } from '../../machine/download-proven-file.ts';
import { identityOf, READ_WITHOUT_LINKS, sameIdentity } from '../../machine/file-identity.ts';
import { isOwnAndPrivate } from '../../machine/private-file.ts';
import { answerOrders } from '../../machine/ready-thread.ts';
import { reasonOf } from '../../shared/failure.ts';
import { asUpdateError, DesktopUpdateError, type DesktopUpdateFailure } from './desktop-update-error.ts';

/** `path` is checked, or a new file that is written there. */
export type ArtifactTask =
  | { readonly type: 'check'; readonly path: string; readonly content: ProvenContent }
  | { readonly type: 'download'; readonly path: string; readonly content: ProvenContent; readonly address: string };

/** False: the file isn't what it should be. */
export type ArtifactAnswer = boolean | { readonly failure: DesktopUpdateFailure; readonly reason: string };

const LONGEST_DOWNLOAD_MS = 10 * 60_000;
const BLOCK_BYTES = 128 * 1024;

function check(path: string, { bytes, sha256 }: ProvenContent): boolean {
  const look = () => lstatSync(path, { bigint: true });
  const found = lstatSync(path, { bigint: true, throwIfNoEntry: false });
  if (!found) return false;
  const before = identityOf(found);
  if (before === null || !isOwnAndPrivate(found)) throw new DesktopUpdateError('cache');
  if (before.size !== bytes) return false;
  const file = openSync(path, READ_WITHOUT_LINKS);
  try {
    // Compares the open file with what the path showed before, since the path may lead to another
    // file by the time it is opened.
    const requireUnchanged = () => {
      if (!sameIdentity(identityOf(fstatSync(file, { bigint: true })), before)) throw new DesktopUpdateError('cache');
    };
    requireUnchanged();
    const hash = createHash('sha256');
    const block = Buffer.allocUnsafeSlow(BLOCK_BYTES);
    // Reading goes on when `read` equals `bytes`, so a file that has grown gives a wrong digest
    // and doesn't pass by its first part. For 200,000 bytes it reads 131,072, then 68,928, then 0,
    // which ends the loop.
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
  // What isn't a service error, such as a failed `openSync`, counts as 'cache' unless it already
  // carries a code.
  if (!(error instanceof ServiceError)) return asUpdateError(error, 'cache').code;
  if (error.reason === 'too-long') return 'cancelled';
  return error.reason === 'length' ? 'artifact' : 'unavailable';
}

answerOrders(async (task: ArtifactTask): Promise<ArtifactAnswer> => {
  const { path, content } = task;
  try {
    if (task.type === 'check') return check(path, content);
    return await downloadProvenFile(path, content, {
      address: task.address,
      longestMs: LONGEST_DOWNLOAD_MS,
      longestSilenceMs: null,
      signal: null,
      redirects: null,
    });
  } catch (error) {
    return { failure: failureOf(error), reason: reasonOf(error) };
  }
});
