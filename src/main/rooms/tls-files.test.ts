/*
 * Runs `withTlsFiles` on real files in a temporary folder: the contents must reach the callback,
 * the key's buffer must be zeroed afterwards, and a named pipe must be refused.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { withTlsFiles } from './tls-files.ts';

test('a pipe is refused at once, and nothing of the key stays in memory', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tls-files-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const [certificate, privateKey, pipe] = ['certificate', 'key', 'pipe'].map((name) => join(folder, name)) as [
    string,
    string,
    string,
  ];
  for (const path of [certificate, privateKey]) writeFileSync(path, 'secret');
  // Nobody writes to this pipe, so a plain blocking open would hang here.
  execFileSync('mkfifo', [pipe]);
  const given: Buffer[] = [];
  const take = async ({ cert, key }: { readonly cert: Buffer; readonly key: Buffer }) => {
    // Keeps the buffer itself, not a copy, so that the later wipe shows in it.
    given.push(key);
    return `${cert} ${key}`;
  };
  expect(await withTlsFiles({ certificate, privateKey }, take)).toBe('secret secret');
  // `secret` has six bytes, hence six zeros.
  expect(given).toEqual([Buffer.alloc(6)]);
  await expect(withTlsFiles({ certificate, privateKey: pipe }, take)).rejects.toThrow(
    'Selected TLS file is not a supported size.',
  );
});
