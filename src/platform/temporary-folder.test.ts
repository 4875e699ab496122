/*
 * Checks that `ensureTemporaryFolder` keeps a folder that is writable and short enough, and else
 * turns to `/tmp`.
 */
import { mkdirSync, mkdtempDisposableSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { ensureTemporaryFolder } from './temporary-folder.ts';

// Also undoes what the tested function itself wrote into `TMPDIR`.
afterEach(() => void vi.unstubAllEnvs());

test.skipIf(process.platform === 'win32')('temporary files lie where the user wants them, if sockets can, too', () => {
  using folder = mkdtempDisposableSync('/tmp/temporary-');
  // The name alone has 60 bytes, so with its parent the path exceeds the limit.
  const long = join(folder.path, 'x'.repeat(60));
  mkdirSync(long);
  const file = join(folder.path, 'file');
  writeFileSync(file, '');
  for (const [wanted, used] of [
    [folder.path, folder.path],
    [join(folder.path, 'missing'), '/tmp'],
    [long, '/tmp'],
    [file, '/tmp'],
  ]) {
    vi.stubEnv('TMPDIR', wanted);
    ensureTemporaryFolder();
    expect(tmpdir()).toBe(used);
  }
});
