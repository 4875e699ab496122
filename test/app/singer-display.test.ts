import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { type StartedApp, startApp } from './start-app.ts';

const screens = [
  { width: 1920, height: 1080 },
  { width: 1280, height: 720 },
];
const patiently = { timeout: 60_000 };

async function placeOf(page: Page) {
  const session = await page.createCDPSession();
  const { bounds } = await session.send('Browser.getWindowForTarget');
  await session.detach();
  return bounds;
}

let profile = '';
let app: StartedApp;
beforeEach(async () => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-display-'));
  app = await startApp({ profile, screens });
});
afterEach(async () => {
  await app.kill();
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

test('the singer display: where it opens, how it fills the screen, closes, and comes back after a crash', async () => {
  const { host } = app;
  const display = await app.display();
  await display.waitForFunction(() => document.readyState === 'complete');
  expect(await placeOf(display)).toMatchObject({ windowState: 'minimized' });

  // It stands on the screen that the host window isn't on.
  await host.evaluate(() => qmr.openDisplay());
  expect(await placeOf(display)).toMatchObject({ left: 1920, top: 0, width: 1280, height: 720, windowState: 'normal' });

  await host.evaluate(() => qmr.toggleDisplayFullscreen());
  await expect.poll(() => placeOf(display), patiently).toMatchObject({ windowState: 'fullscreen' });
  // The key counts as soon as the application knows, too, that the window fills the screen.
  const leave = async () => {
    await display.keyboard.press('Escape');
    return placeOf(display);
  };
  await expect.poll(leave, patiently).toMatchObject({ windowState: 'normal' });

  // The user's closing only hides it.
  await display.close({ runBeforeUnload: true });
  await expect.poll(() => placeOf(display), patiently).toMatchObject({ windowState: 'minimized' });

  // So does a screen that is unplugged; what was remembered of it stays.
  await host.evaluate(() => qmr.openDisplay());
  const session = await display.createCDPSession();
  const { screenInfos } = await session.send('Emulation.getScreenInfos');
  const unplugged = screenInfos.find(({ left }) => left === 1920)?.id ?? '';
  await session.send('Emulation.removeScreen', { screenId: unplugged });
  await expect.poll(() => placeOf(display), patiently).toMatchObject({ windowState: 'minimized' });
  const { displayId } = JSON.parse(readFileSync(join(profile, 'singer-display-placement.json'), 'utf8'));
  expect(displayId).toBe(Number(unplugged));

  // On the only screen that is left it stands until there is another.
  await host.evaluate(() => qmr.openDisplay());
  expect(await placeOf(display)).toMatchObject({ left: 0, windowState: 'normal' });
  await session.send('Emulation.addScreen', { left: 1920, top: 0, width: 1280, height: 720 });
  await expect.poll(() => placeOf(display), patiently).toMatchObject({ left: 1920, windowState: 'normal' });

  session.send('Page.crash').catch(() => {});
  await expect.poll(app.windows, patiently).toHaveLength(1);
  // The browser knows a little before the application that the window is gone.
  const toggle = () => host.evaluate(() => qmr.toggleDisplayFullscreen()).then(() => '', String);
  await expect.poll(toggle, patiently).toContain('Open the singer display first.');

  // Now there is a question first.
  const opened = host.evaluate(() => qmr.openDisplay());
  const question = await host.waitForSelector('>>> ::-p-aria([name="Primary (1920 × 1080)"][role="button"])');
  await question?.press('Enter');
  await opened;
  expect(await placeOf(await app.display())).toMatchObject({ left: 0, top: 0, width: 1280, height: 800 });
  expect(await app.quit()).toBe(0);
});
