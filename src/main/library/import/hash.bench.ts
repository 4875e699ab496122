/*
 * Measures how fast `hashImportFile` gets through a gigabyte and sets it beside `openssl` on the
 * same file. Each round runs both, and the lowest time of each counts.
 */
import { execFileSync } from 'node:child_process';
import { randomFillSync } from 'node:crypto';
import { mkdtempDisposableSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Report } from '../../../../tools/bench.ts';
import { hashImportFile } from './hash-import-file.ts';

const GIGABYTE = 1e9;
const ROUNDS = 3;

/** The same large file, warm in memory, by our thread and by openssl: the best of some rounds that take turns. */
export default async function (report: Report): Promise<void> {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'hash-bench-'));
  const path = join(folder.path, 'large.mp4');
  writeFileSync(path, randomFillSync(Buffer.allocUnsafe(GIGABYTE)));
  let [ours, openssl] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY];
  for (let round = 0; round < ROUNDS; round += 1) {
    openssl = Math.min(openssl, await seconds(() => execFileSync('openssl', ['dgst', '-sha256', path])));
    ours = Math.min(ours, await seconds(() => hashImportFile(path, new AbortController().signal, null)));
  }
  // The file is one gigabyte, so 1 divided by the seconds is GB/s: 0.5 s for openssl gives 2.00,
  // and 0.625 s for ours makes 80 %.
  const beside = `openssl dgst: ${(1 / openssl).toFixed(2)} GB/s, so ${Math.round((100 * openssl) / ours)} % of it`;
  report('one thread hashes a large video', 1 / ours, 'GB/s', beside);
}

async function seconds(work: () => unknown): Promise<number> {
  const start = performance.now();
  // Awaiting also serves work that returns no promise, as with `execFileSync`.
  await work();
  return (performance.now() - start) / 1000;
}
