/*
 * Tries `hashImportFile` on real files and with its real thread: the hash and its progress, the
 * refusals, a file that grows, and cancellation. The 'worker' event of the process fills
 * `threads`, which the tests share, so their counts depend on the order of the tests: the first
 * one expects a single thread in it.
 */
import { createHash } from 'node:crypto';
import { appendFileSync, mkdtempSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Worker } from 'node:worker_threads';
import { afterAll, expect, test } from 'vitest';
import { hashImportFile, ImportCancelled } from './hash-import-file.ts';

const folder = mkdtempSync(join(tmpdir(), 'hash-'));
const threads: Worker[] = [];
const noteThread = (thread: Worker) => threads.push(thread);
process.on('worker', noteThread);
afterAll(() => {
  process.off('worker', noteThread);
  rmSync(folder, { recursive: true });
});

const never = new AbortController().signal;

function sparseFile(name: string, bytes: number): string {
  const path = join(folder, name);
  writeFileSync(path, '');
  // Gives the file its length without writing that many bytes; reading it yields zeros.
  truncateSync(path, bytes);
  return path;
}

test('hashes arrive with their progress, one file after the other from the same thread', async () => {
  for (const content of ['x', 'y']) {
    const path = join(folder, `${content}.mp4`);
    writeFileSync(path, content);
    const progress: unknown[] = [];
    const hash = await hashImportFile(path, never, (read, total) => progress.push([read, total]));
    expect(hash).toBe(createHash('sha256').update(content).digest('hex'));
    // One byte gives two reports: the one before reading, and the first block, which is reported
    // whatever its size.
    expect(progress).toEqual([
      [0, 1],
      [1, 1],
    ]);
  }
  expect(threads).toHaveLength(1);
});

test('each kind of file that can not be hashed has its reason', async () => {
  writeFileSync(join(folder, 'empty.mp4'), '');
  writeFileSync(join(folder, 'real.mp4'), 'x');
  symlinkSync(join(folder, 'real.mp4'), join(folder, 'link.mp4'));
  const reasons = { 'nowhere.mp4': 'missing', 'empty.mp4': 'empty', 'link.mp4': 'not-file', '.': 'not-file' };
  for (const [name, reason] of Object.entries(reasons)) {
    await expect(hashImportFile(join(folder, name), never, null), name).rejects.toMatchObject({ reason });
  }
});

test('a file that grows while it is hashed is refused', async () => {
  const path = sparseFile('growing.mp4', 96 * 1024 ** 2);
  // Each report makes the file longer, the first one before any block is read.
  const hashed = hashImportFile(path, never, () => appendFileSync(path, 'more'));
  await expect(hashed).rejects.toMatchObject({ reason: 'changed' });
});

test('cancelling ends the thread in the middle of a very large file', async () => {
  const path = sparseFile('huge.mp4', 500 * 1024 ** 3);
  const controller = new AbortController();
  let cancelledAt = Number.POSITIVE_INFINITY;
  const hashed = hashImportFile(path, controller.signal, (read) => {
    // The report before the first read comes too early to prove a stop in the middle.
    if (read === 0) return;
    cancelledAt = performance.now();
    controller.abort();
  });
  await expect(hashed).rejects.toThrow(ImportCancelled);
  expect(performance.now() - cancelledAt).toBeLessThan(10_000);
  // Node gives -1 for a worker that has ended.
  expect(threads.at(-1)?.threadId).toBe(-1);
  const started = threads.length;
  // A signal that is already aborted must not start a thread.
  await expect(hashImportFile(path, controller.signal, null)).rejects.toThrow(ImportCancelled);
  expect(threads).toHaveLength(started);
});
