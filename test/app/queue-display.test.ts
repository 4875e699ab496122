/*
 * Drives the real application through its host window and checks where the queue display stands,
 * what it shows, and how it shares three monitors with the singer display. Each test gets a fresh
 * profile with eighteen requests, starts the application on it, opens the queue from the Window
 * menu, and then polls window bounds and page text. Window changes arrive late, so most checks
 * poll rather than look once. The profile outlives a quit within a test, which lets a second start
 * find what the first one remembered.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { click } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

/**
 * The monitors stand side by side, so their left edges are 0, 1440 and 1440 + 1280 = 2720. The
 * positions in the tests follow from this order: a window 1280 wide in the middle of the third one
 * begins at 2720 + (1920 - 1280) / 2 = 3040.
 */
const screens = [
  { width: 1440, height: 900 },
  { width: 1280, height: 720 },
  { width: 1920, height: 1080 },
];
const patiently = { timeout: 60_000 };

let profile = '';
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-queue-'));
});
afterEach(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));

async function start(): Promise<StartedApp> {
  const app = await startApp({ profile, screens });
  onTestFinished(app.kill);
  await app.display();
  return app;
}

async function choose(host: Page, item: string): Promise<void> {
  for (const name of ['Window', 'Queue Display', item]) await click(host, name, 'menuitem');
}

/**
 * Asks the browser for the bounds of the whole window, with its state, which the page can't tell
 * as reliably. Polls call this again and again, so each call detaches its session.
 */
async function placeOf(page: Page) {
  const session = await page.createCDPSession();
  const { bounds } = await session.send('Browser.getWindowForTarget');
  await session.detach();
  return bounds;
}

/**
 * Gives a new left edge alone; the protocol leaves bounds that aren't named as they are.
 */
async function dragTo(page: Page, left: number): Promise<void> {
  const session = await page.createCDPSession();
  const { windowId } = await session.send('Browser.getWindowForTarget');
  await session.send('Browser.setWindowBounds', { windowId, bounds: { left } });
  await session.detach();
}

const textOf = (page: Page, selector: string) => page.$eval(selector, (element) => element.textContent);

/**
 * Needs somebody in the queue, because it waits for the first list entry before it hands out the
 * page.
 */
async function openQueue(app: StartedApp): Promise<Page> {
  await choose(app.host, 'Open Queue Display');
  const queue = await app.queueDisplay();
  await queue.waitForSelector('ol li');
  return queue;
}

// Runs after the hook above, which makes the profile that this one fills.
beforeEach(() => {
  const names = Array.from({ length: 18 }, (_, index) => `Singer ${index + 1}`);
  // The first song is over soon, and the others last until the test ends.
  const requests = names.map((name, index) => [name, index === 0 ? 'a' : 'b'] as const);
  const songs = [
    { id: 'a', seconds: 1 },
    { id: 'b', seconds: 120 },
  ];
  // Without automatic advance, the end of the first song leaves a gap that lasts until the host
  // presses Play, long enough to see the full queue.
  const settings = { showQueueBetweenSongs: true, autoAdvance: false };
  prepareNight(profile, { songs, requests, settings });
});

test('the queue display turns its pages, and fills its monitor again after a restart', async () => {
  const app = await start();
  const { host } = app;
  const queue = await openQueue(app);
  // The singer display has the second monitor, also while it is hidden.
  await expect.poll(() => placeOf(queue), patiently).toMatchObject({ left: 3040, top: 150, width: 1280 });
  const page = () => textOf(queue, 'section:last-child span');
  const firstTurn = () => textOf(queue, 'ol li');
  // Singer 1 is up first and isn't listed. The other 17 fill pages of eight: 2 to 9, 10 to 17, and
  // 18 alone.
  expect(await page()).toBe('Page 1 of 3');
  expect(await firstTurn()).toBe('2Singer 2Song b');
  await choose(host, 'Next Page');
  await expect.poll(page, patiently).toBe('Page 2 of 3');
  await queue.keyboard.press('PageDown');
  // The third page is the last, so one more step forward wraps to the first, and a step back from
  // there wraps to the last.
  await queue.keyboard.press('ArrowRight');
  expect(await page()).toBe('Page 1 of 3');
  await queue.keyboard.press('ArrowLeft');
  expect(await firstTurn()).toBe('18Singer 18Song b');

  await choose(host, 'Toggle Full Screen');
  await expect.poll(() => placeOf(queue), patiently).toMatchObject({ windowState: 'fullscreen' });
  // The application hears of it a moment later.
  const remembered = () => readFileSync(join(profile, 'queue-display-placement.json'), 'utf8');
  // Quitting before the file says so could leave the next start nothing to restore.
  await expect.poll(remembered, patiently).toMatch(/"fullscreen": ?true/);
  expect(await app.quit()).toBe(0);
  const again = await start();
  const restored = await openQueue(again);
  await expect.poll(() => placeOf(restored), patiently).toMatchObject({ left: 2720, windowState: 'fullscreen' });
  expect(await again.quit()).toBe(0);
});

test('the queue display gives way to the singers, who see the full queue between two songs', async () => {
  const app = await start();
  const { host } = app;
  const queue = await openQueue(app);
  await choose(host, 'Toggle Full Screen');
  await expect.poll(() => placeOf(queue), patiently).toMatchObject({ windowState: 'fullscreen' });
  await host.evaluate(() => qmr.openDisplay());
  const display = await app.display();
  // 2800 lies 80 pixels inside the third monitor, where the queue fills the screen.
  await dragTo(display, 2800);
  await expect.poll(() => placeOf(queue), patiently).toMatchObject({ windowState: 'minimized' });
  await choose(host, 'Open Queue Display');
  await expect.poll(() => placeOf(queue), patiently).toMatchObject({ left: 1440, windowState: 'normal' });

  // Gives false while the board is hidden and its text otherwise, so one poll covers both.
  const fullQueue = () => display.$eval('.queue', (board) => board.checkVisibility() && board.textContent);
  expect(await fullQueue()).toBe(false);
  expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
  await expect.poll(fullQueue, patiently).toContain('Between songs');
  expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
  await expect.poll(fullQueue, patiently).toBe(false);
  expect(await app.quit()).toBe(0);
});

test('the queue display stays when the singers lose their monitor, and ends with its own', async () => {
  const app = await start();
  const { host } = app;
  await host.evaluate(() => qmr.openDisplay());
  const display = await app.display();
  const singerPlacement = () => readFileSync(join(profile, 'singer-display-placement.json'), 'utf8');
  const first = singerPlacement();
  await dragTo(display, 2800);
  // The move has to be on record before the queue opens, as the queue is expected on the monitor
  // that the singers have left.
  await expect.poll(singerPlacement, patiently).not.toBe(first);
  const queue = await openQueue(app);
  await choose(host, 'Toggle Full Screen');
  const onTv = { left: 1440, windowState: 'fullscreen' };
  await expect.poll(() => placeOf(queue), patiently).toMatchObject(onTv);

  const desktop = await host.createCDPSession();
  const { screenInfos } = await desktop.send('Emulation.getScreenInfos');
  // Looks the monitor up in the list read before anything was unplugged, so the original left
  // edges stay valid for both calls.
  const unplug = (left: number) =>
    desktop.send('Emulation.removeScreen', { screenId: screenInfos.find((screen) => screen.left === left)?.id ?? '' });
  await unplug(2720);
  await expect.poll(() => placeOf(display), patiently).toMatchObject({ windowState: 'minimized' });
  expect(await placeOf(queue)).toMatchObject(onTv);
  await unplug(1440);
  await expect.poll(() => queue.isClosed(), patiently).toBe(true);
  expect(await app.quit()).toBe(0);
});
