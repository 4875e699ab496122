/*
 * Starts the application twice on one profile, killing it the first time and quitting it the
 * second, to show that a killed run does not keep the next from starting.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApp } from './start-app.ts';

test('after a crash the application starts again on the same profile, and quits in order', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'start-app-'));
  const options = { profile, screens: [{ width: 1920, height: 1080 }] };
  const crashed = await startApp(options);
  // Waits for the browser too, so the second start doesn't meet it in the profile.
  await crashed.kill();
  const app = await startApp(options);
  expect(await app.host.title()).toBe('Tarnwick Melvane');
  expect(await app.quit()).toBe(0);
  expect(existsSync(join(profile, 'browser/SingletonLock'))).toBe(false);
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});
