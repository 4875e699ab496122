/*
 * Starts the application on a profile with one broken part and expects a dialog that names the
 * reason. The test connects to the application's own browser through the port file it writes,
 * reads the dialog and presses Enter. The process must then end with an error code and leave
 * nothing in its temporary folder.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { globSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import puppeteer from 'puppeteer-core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { READING_MS } from './hands.ts';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'melvane-failed-'));
  mkdirSync(join(folder, 'temporary'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));

/** Of the browser that runs now, wherever its profile lies. */
function browserAddress(): string {
  // The browser's profile may lie in a temporary folder, as when the profile itself can't be used.
  // Until the port file exists, the read below throws and the caller tries again.
  const [file = ''] = globSync('{profile,temporary/*}/browser/DevToolsActivePort', { cwd: folder });
  // The first line holds the port, the second the path of the socket.
  const [port, path] = readFileSync(join(folder, file), 'utf8').split('\n');
  return `ws://127.0.0.1:${port}${path}`;
}

test.each([
  ['profile/settings.json', '{"masterVolume": 2}', 'Could not read settings at '],
  ['profile/show.sqlite', 'no database at all', 'This is not a recognizable show database.'],
  ['profile/configuration-import.pending.json', '{', 'Reopen Melvane to go on without it.'],
  ['profile', '', "/profile can't be used"],
])('when %s is broken, a window says so', async (file, content, reason) => {
  const profile = join(folder, 'profile');
  // In the last case a plain file takes the place of the profile folder, so the folder must not be
  // made.
  if (file !== 'profile') mkdirSync(profile);
  writeFileSync(join(folder, file), content);
  const application = spawn(process.execPath, ['src/main/start.ts', `--user-data-dir=${profile}`], {
    cwd: resolve(import.meta.dirname, '../..'),
    stdio: 'ignore',
    env: { ...process.env, MELVANE_TEST_SCREENS: '1280x800', TMPDIR: join(folder, 'temporary') },
  });
  const ended = once(application, 'exit');
  const patiently = { timeout: 100_000, interval: 50 };
  // Each try connects anew. Without a dialog it disconnects, which leaves the browser running; the
  // successful try keeps its connection for the key.
  const box = await vi.waitFor(async () => {
    const browser = await puppeteer.connect({ browserWSEndpoint: browserAddress(), defaultViewport: null });
    const [page] = (await browser.pages()).filter((page) => page.url().endsWith('/system/index.html'));
    // The selector also looks inside shadow roots, and asks for the accessible name and role.
    const found = await page?.$('>>> ::-p-aria([name="Unable to start Tarnwick Karaoke"][role="alertdialog"])');
    if (page && found) return { page, text: await found.evaluate((element) => element.textContent) };
    await browser.disconnect();
    throw new Error('There is no box yet.');
  }, patiently);
  expect(box.text).toContain(reason);
  await wait(READING_MS);
  // The window is gone before the key is let go.
  box.page.keyboard.press('Enter').catch(() => {});
  // Code 1 and no signal: the application ended by itself and reported a failure.
  expect(await ended).toEqual([1, null]);
  expect(readdirSync(join(folder, 'temporary'))).toEqual([]);
});
