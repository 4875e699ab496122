/*
 * Leads a song through the real host window and then checks that the window's layout and volume
 * outlast a restart. Each test gets a fresh profile folder, which prepareNight fills before the
 * app starts. The running app is kept in a shared variable so that the cleanup can reach it. The
 * second start uses the same profile and sees only what the first one saved.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

let profile = '';
let app: StartedApp | null = null;
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-host-window-'));
});
// The app has to be gone before its folder is removed, or it could still write there. The retries
// cover files that are released a little late.
afterEach(async () => {
  await app?.kill();
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

/**
 * Remembers the latest app for the cleanup, so an earlier one must have quit before this is called
 * again.
 */
async function start(): Promise<StartedApp> {
  app = await startApp({ profile, screens: [{ width: 1440, height: 900 }] });
  return app;
}
const patiently = { timeout: 40_000 };

/** As soon as it can be pressed. */
const press = (host: Page, label: string) => host.locator(`[aria-label="${label}"]:not([aria-disabled])`).click();
/**
 * Reads the text once. Callers poll it, since the display follows the player with a delay.
 */
const textOf = (host: Page, label: string) => host.$eval(`[aria-label="${label}"]`, (element) => element.textContent);

test('a song is led from the host window, and the workspace comes back as it was left', async () => {
  prepareNight(profile, { songs: [{ id: 'a', seconds: 300 }], requests: [['Ana', 'a']], settings: {} });
  const { host, quit, display } = await start();
  await press(host, 'Play/Pause');
  // Matches 0:01 to 0:09, so the song is really moving before the first leap.
  await expect.poll(() => textOf(host, 'Elapsed time'), patiently).toMatch(/^0:0[1-9]/);
  const video = async () => {
    const singers = await display();
    return singers.$eval('video', ({ currentTime, paused, volume }) => ({ currentTime, paused, volume }));
  };
  await press(host, 'Forward 10 seconds');
  await expect.poll(async () => (await video()).currentTime, patiently).toBeGreaterThan(10);
  // One leap at a time.
  const slider = await host.waitForSelector('[aria-label="Playback position"]:not([aria-disabled])');
  await slider?.press('Home');
  // The position was beyond 10 before, so anything below 9 can only come from the jump back to the
  // start.
  await expect.poll(async () => (await video()).currentTime, patiently).toBeLessThan(9);

  await host.focus('[aria-label="Global Volume"]');
  // Thirty steps of one hundredth each lead from full volume to 0.7.
  for (let step = 0; step < 30; step += 1) await host.keyboard.press('ArrowLeft');
  await expect.poll(async () => (await video()).volume, patiently).toBeCloseTo(0.7);
  await press(host, 'Play/Pause');
  await expect.poll(async () => (await video()).paused, patiently).toBe(true);
  await press(host, 'Stop');
  await expect.poll(() => textOf(host, 'Playback controls'), patiently).toContain('Next in queueSong a');

  // Measures the two side regions as they are laid out, in the order nav, aside.
  const widths = (page: Page) =>
    page.evaluate(() => ['nav', 'aside'].map((region) => document.querySelector(region)?.clientWidth));
  await host.focus('[aria-label="Resize Workspace Sidebar"]');
  await host.keyboard.press('ArrowRight');
  await host.focus('[aria-label="Resize Host Queue Width"]');
  for (let step = 0; step < 20; step += 1) await host.keyboard.press('ArrowLeft');
  await expect.poll(() => widths(host), patiently).toEqual([204, 510]);
  // It is saved a moment after it is seen.
  const savedWidth = () => host.evaluate(() => qmr.getSettings().then(({ settings }) => settings.hostPanelSizes.queue));
  // Quitting before the width has reached the settings would make the second half of the test
  // depend on luck.
  await expect.poll(savedWidth, patiently).toBe(510);
  expect(await quit()).toBe(0);

  const next = await start();
  await expect.poll(() => widths(next.host), patiently).toEqual([204, 510]);
  // The slider counts in hundredths, so the video's 0.7 is 70 here.
  const volume = await next.host.$eval('[aria-label="Global Volume"]', (slider) => slider.getAttribute('value'));
  expect(volume).toBe('70');
});
