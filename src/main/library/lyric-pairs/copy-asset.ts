/*
 * Writes a stream to a new file while counting and hashing it, and on top of that copies a file
 * that may change meanwhile. The copy compares the source's identity before opening, after opening
 * and after the last byte. A failure can leave a partial destination behind, which the caller has
 * to clear away.
 */
import { createHash } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { lstat, open } from 'node:fs/promises';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { identityOf, READ_WITHOUT_LINKS, sameIdentity } from '../../../machine/file-identity.ts';
import { Refusal } from '../../../shared/refusal.ts';

const BLOCK_BYTES = 256 * 1024;

/** Copies a file of the host, who may be changing it, and gives the copy's SHA-256. */
export async function copyAsset(
  source: string,
  destination: string,
  limit: number,
  signal: AbortSignal,
): Promise<string> {
  const before = await identityAt(source);
  if (before === null || before.size < 1 || before.size > limit) {
    throw new Refusal('Source pair is invalid or exceeds size limits.');
  }
  await using file = await open(source, READ_WITHOUT_LINKS);
  const isUnchanged = async () => sameIdentity(identityOf(await file.stat({ bigint: true })), before);
  if (!(await isUnchanged())) throw new Refusal('Source changed before import.');
  // The handle must outlive the stream, as it is asked for its state once more after the copying;
  // `await using` closes it.
  const content = file.createReadStream({ autoClose: false, highWaterMark: BLOCK_BYTES });
  const { bytes, fingerprint } = await writeAsset(content, destination, signal, (length) => {
    if (length > limit) throw new Refusal('Source exceeds size limits.');
  });
  // The handle shows changes to the opened file, while the path shows whether another file has
  // taken its place. Neither check can stand in for the other.
  if (bytes !== before.size || !(await isUnchanged()) || !sameIdentity(await identityAt(source), before)) {
    throw new Refusal('Source changed during import.');
  }
  return fingerprint;
}

/** `check` gets each block with the length of all so far, and may throw. */
export async function writeAsset(
  content: Readable,
  destination: string,
  signal: AbortSignal,
  check: (length: number, block: Buffer) => void,
): Promise<{ readonly bytes: number; readonly fingerprint: string }> {
  const hash = createHash('sha256');
  let bytes = 0;
  const checked = async function* (blocks: AsyncIterable<Buffer>) {
    for await (const block of blocks) {
      bytes += block.length;
      // Comes before the hash and the yield, so a block that crosses the limit is never passed on
      // to be written.
      check(bytes, block);
      hash.update(block);
      yield block;
    }
  };
  // `wx` refuses to overwrite, and an abort of the signal makes the pipeline reject.
  await pipeline(content, checked, createWriteStream(destination, { flags: 'wx', mode: 0o600 }), { signal });
  return { bytes, fingerprint: hash.digest('hex') };
}

async function identityAt(path: string) {
  return identityOf(await lstat(path, { bigint: true }));
}
