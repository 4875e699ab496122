/*
 * Opens the documentation from the host's Help menu and reads it in its own window, first by mouse
 * and then by keyboard. Following a link must lead to the right section with the focus on it and
 * in sight. In between, the window is minimised and the menu used again, which must bring the same
 * window back with the reader's place kept. A fresh profile is made before the test, and the
 * application is killed before the profile is deleted.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { keyboard, mouse } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

const patiently = { timeout: 20_000, interval: 50 };
let profile = '';
let started: StartedApp | null = null;
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-help-'));
});
afterEach(async () => {
  // This also runs when the test failed halfway, or before anything was started.
  await started?.kill();
  started = null;
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

const helpPages = async (app: StartedApp) => (await app.windows()).filter((page) => page.url().includes('/help/'));
/**
 * The id of the focused element tells which section was reached. With nothing focused the top
 * counts as -1, so it is not in sight.
 */
const reading = (page: Page) =>
  page.evaluate(() => ({
    title: document.title,
    topic: document.querySelector('nav [aria-current=page]')?.textContent,
    focused: document.activeElement?.id,
    isInSight: (document.activeElement?.getBoundingClientRect().top ?? -1) >= 0,
  }));

/**
 * The page can't minimise its own window or tell that it is minimised, so the browser is asked
 * through a debugging session.
 */
async function nativeWindow(page: Page) {
  const session = await page.createCDPSession();
  const { windowId } = await session.send('Browser.getWindowForTarget');
  return {
    minimise: () => session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } }),
    state: async () => (await session.send('Browser.getWindowBounds', { windowId })).bounds.windowState,
  };
}

test('somebody finds out how to hold a singer and to save the night, by mouse and by keyboard', async () => {
  prepareNight(profile, { songs: [], requests: [], settings: {} });
  const app = await startApp({ profile, screens: [{ width: 1440, height: 900 }] });
  started = app;
  const { host } = app;
  await mouse.chooseFromMenu(host, 'Help', 'Documentation');
  await expect.poll(() => helpPages(app), patiently).toHaveLength(1);
  const [page] = await helpPages(app);
  if (!page) throw new Error('There is no help.');
  await page.waitForSelector('h1');
  expect(await reading(page)).toMatchObject({ title: 'Melvane Documentation', topic: 'Melvane Documentation' });

  await page.locator('::-p-text(left for the bar)').click();
  await page.waitForSelector('::-p-text(Hold until returned)');
  const holding = {
    title: 'Queue Management · Melvane Documentation',
    topic: 'Queue Management',
    focused: 'queue-management/hold-a-singer',
    isInSight: true,
  };
  await expect.poll(() => reading(page), patiently).toEqual(holding);

  // Nothing leads outside, and nothing opens a further window.
  await page.evaluate(() => {
    // The link is clicked twice, first for the same window and then for a new one. The window
    // count and the unchanged reading place further down show that neither had an effect.
    const link = document.createElement('a');
    link.href = 'https://karaoke.example/';
    document.querySelector('article')?.append(link);
    link.click();
    link.target = '_blank';
    link.click();
  });
  const window = await nativeWindow(page);
  await window.minimise();
  await keyboard.chooseFromMenu(host, 'Help', 'Documentation');
  // Restoring takes a moment, so state and focus are polled before the windows are counted.
  await expect.poll(window.state, patiently).toBe('normal');
  await expect.poll(() => page.evaluate(() => document.hasFocus()), patiently).toBe(true);
  expect(await helpPages(app)).toHaveLength(1);
  expect(await reading(page)).toEqual(holding);

  // Forty steps keep a missing link from looping for ever. If it isn't reached, Enter falls on
  // something else and the check of the focused section fails.
  for (let steps = 0; steps < 40; steps += 1) {
    await page.keyboard.press('Tab');
    if (await page.evaluate(() => document.activeElement?.textContent === 'Show Backups')) break;
  }
  await page.keyboard.press('Enter');
  await expect.poll(() => reading(page), patiently).toMatchObject({ focused: 'show-database-safety/show-backups' });
  await page.waitForSelector('::-p-text(Save Session As…)');
  expect(await app.quit()).toBe(0);
});
