/*
 * Plays a song in the started application, with a test sound server as its audio outputs, and
 * compares what the display's page shows with what reaches the outputs. The outputs "room" and
 * "booth" are plugged in and the profile is written before the application starts. The single test
 * is one chain of states: playing, playing behind a closed display, paused by the loss of "room",
 * resumed on "booth". Its steps depend on those before them and can't be reordered.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { type SoundServer, startSoundServer } from '../fixtures/sound-server.ts';
import { readWarning } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

const patiently = { timeout: 60_000 };
const HEARD = 0.05;

let profile = '';
let sound: SoundServer;
/**
 * Takes "room" away again. It is kept from the setup because the test pulls the output in the
 * middle of a song.
 */
let unplugRoom: () => void;
let app: StartedApp;
let display: Page;

beforeAll(async () => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-song-'));
  sound = await startSoundServer();
  unplugRoom = sound.plugIn('room');
  sound.plugIn('booth');
  const requests = [
    ['Ana', 'a'],
    ['Bo', 'b'],
  ] as const;
  // A song of 300 s leaves time for polls that may take up to 60 s each. Bo's request is what the
  // "Coming up" line is read from.
  prepareNight(profile, {
    songs: ['a', 'b'].map((id) => ({ id, seconds: 300 })),
    requests,
    settings: { showNextSingers: true },
  });
  app = await startApp({ profile, screens: [{ width: 1280, height: 720 }] });
  display = await app.display();
});
afterAll(async () => {
  // Killing comes first, as it waits until the browser is gone, which writes into the profile
  // until then. After a passed test the application has already quit, and this returns at once.
  await app.kill();
  await sound.close();
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

const song = () =>
  display.evaluate(() => {
    // This runs inside the page. Without a video `paused` is undefined, which matches neither of
    // the values the test asks for.
    const lines = [...document.querySelectorAll('footer p')].map(({ textContent }) => textContent);
    return { paused: document.querySelector('video')?.paused, lines };
  });

async function windowState(): Promise<string | undefined> {
  // A session of the display's own page, so the browser answers for that page's window. It is
  // detached again because polling opens a new one at every look.
  const session = await display.createCDPSession();
  const { bounds } = await session.send('Browser.getWindowForTarget');
  await session.detach();
  return bounds.windowState;
}

test('a song is seen and heard, also behind a closed display, and pauses with a warning when its output is gone', async () => {
  const { host } = app;
  await host.evaluate(() => qmr.openDisplay());
  expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
  await expect.poll(song, patiently).toEqual({ paused: false, lines: ['Ana · Song a', 'Coming up: Bo'] });
  await expect.poll(() => sound.loudness('room'), patiently).toBeGreaterThan(HEARD);

  // With `runBeforeUnload` the page is asked to close as by its user, and may stay. It does: the
  // window is minimised, and `display` can still be used below.
  await display.close({ runBeforeUnload: true });
  await expect.poll(windowState, patiently).toBe('minimized');
  await expect.poll(() => sound.loudness('room'), patiently).toBeGreaterThan(HEARD);
  await host.evaluate(() => qmr.openDisplay());
  expect(await song()).toMatchObject({ paused: false });

  unplugRoom();
  expect(await readWarning(host)).toContain(
    'Audio devices changed. Check the output in Preferences, then resume when ready.',
  );
  expect(await song()).toMatchObject({ paused: true });
  expect(await host.evaluate(() => qmr.getState().then(({ playback }) => playback?.status))).toBe('paused');

  // Complete silence first, so that the loudness measured next can only come from the resumed
  // song.
  await expect.poll(() => sound.loudness('booth'), patiently).toBe(0);

  expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
  await expect.poll(() => sound.loudness('booth'), patiently).toBeGreaterThan(HEARD);
  expect(await app.quit()).toBe(0);
});
