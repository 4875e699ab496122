/*
 * Starts the application through npm with a fresh profile, waits until its browser is up, then
 * ends npm alone and expects the rest to follow in order.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, readlinkSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';

function isRunning(processId: number): boolean {
  try {
    // Signal 0 reaches nobody; it throws when there is no such process.
    return process.kill(processId, 0);
  } catch {
    return false;
  }
}

test('what ends "npm start" ends the application in order, and npm waits for it', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'melvane-start-'));
  onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  const npm = spawn('npm', ['start', '--', `--user-data-dir=${profile}`], {
    stdio: 'ignore',
    env: { ...process.env, MELVANE_TEST_SCREENS: '1280x720' },
  });
  const ended = once(npm, 'exit');
  await vi.waitUntil(() => existsSync(join(profile, 'browser/DevToolsActivePort')), { timeout: 50_000 });
  // The link's target ends in the process id. A host name may hold hyphens itself, so the last
  // part counts: my-pc-4321 gives 4321.
  const browser = Number(readlinkSync(join(profile, 'browser/SingletonLock')).split('-').at(-1));
  npm.kill('SIGTERM');
  // Status 0 and no signal: npm ended by itself.
  expect(await ended).toEqual([0, null]);
  await vi.waitUntil(() => !isRunning(browser), { timeout: 10_000 });
});
