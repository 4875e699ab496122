/*
 * Runs a second Node process in which twelve opened pipes hang, more than Node's usual four file
 * threads, and expects an `lstat` there to be answered all the same.
 */
import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';

/**
 * It kills itself once the answer is written, since the opens that still wait would keep the
 * process running until the timeout.
 */
const PROGRAM = `
import { lstat, open } from 'node:fs/promises';
import { takeMoreFileThreads } from '${import.meta.resolve('./file-threads.ts')}';
takeMoreFileThreads();
for (const pipe of process.argv.slice(1)) open(pipe);
await lstat('/');
process.stdout.write('answered', () => process.kill(process.pid, 'SIGKILL'));
`;

test('files that hang keep the application from no other one', () => {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'melvane-threads-'));
  // Whoever opens a pipe waits for somebody who writes.
  const pipes = Array.from({ length: 12 }, (_, place) => join(folder.path, String(place)));
  execFileSync('mkfifo', pipes);
  const program = ['--input-type=module', '-e', PROGRAM, '--', ...pipes];
  const { stdout } = spawnSync(process.execPath, program, { timeout: 20_000, killSignal: 'SIGKILL', encoding: 'utf8' });
  expect(stdout).toBe('answered');
});
