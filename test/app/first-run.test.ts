/*
 * Starts the application twice on one temporary profile. The first run fills in the setup dialog,
 * zooms out and quits; the settings file is then read, and the second run must greet with the
 * stored name. The first run has to quit before the file is read and the profile used again.
 */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startApp } from './start-app.ts';

test('the host gives a name once, and finds the window as it was left', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'melvane-test-'));
  onTestFinished(() => rm(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  const options = { profile, screens: [{ width: 1440, height: 900 }] };

  const first = await startApp(options);
  // Vitest runs these hooks in reverse order, so the application is gone before its profile folder
  // is removed.
  onTestFinished(first.kill);
  const { host } = first;
  await host.waitForSelector('dialog input:focus');
  await host.keyboard.type('Nettlewick Social Club');
  await host.keyboard.press('Tab');
  await host.keyboard.type('Nettlewick');
  await host.keyboard.press('Enter');
  await host.waitForFunction(() => !document.querySelector('dialog'));
  // The menu's shortcut, through the main process.
  await host.keyboard.down('Control');
  await host.keyboard.press('Minus');
  await host.keyboard.up('Control');
  await host.waitForFunction(() => innerWidth > 1440);
  expect(await first.quit()).toBe(0);

  expect(JSON.parse(await readFile(join(profile, 'settings.json'), 'utf8'))).toMatchObject({
    melvaneName: 'Nettlewick Social Club',
    hostHandle: 'nettlewick',
    hostSetupPending: false,
    hostZoom: 90,
  });
  const second = await startApp(options);
  onTestFinished(second.kill);
  await second.host.waitForFunction(() => document.querySelector('h1')?.textContent === 'Nettlewick Social Club');
  // At 90 percent, 1440 pixels of screen hold 1440 / 0.9 = 1600 CSS pixels.
  expect(await second.host.evaluate(() => [document.querySelectorAll('dialog').length, innerWidth])).toEqual([0, 1600]);
  expect(await second.quit()).toBe(0);
});
