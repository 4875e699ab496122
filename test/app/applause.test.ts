/*
 * Runs the whole application on a temporary profile and triggers applause through the bridge of
 * the host window. The answers, the text on the singer display and the points in the state are
 * then compared. The sound server has to run with its room plugged in before the application
 * starts, and the application is killed before the server closes and the profile is removed.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { type SoundServer, startSoundServer } from '../fixtures/sound-server.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

const patiently = { timeout: 60_000 };
const LONGEST_CLAP_MS = 8_500;

let profile = '';
let sound: SoundServer;
let app: StartedApp;

beforeAll(async () => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-applause-'));
  sound = await startSoundServer();
  sound.plugIn('room');
  prepareNight(profile, {
    songs: [{ id: 'a', seconds: 300 }],
    requests: [['Ana', 'a']],
    settings: { autoAdvance: false, autoBumper: false, bumperOnLaunch: false },
  });
  app = await startApp({ profile, screens: [{ width: 1280, height: 720 }] });
});
afterAll(async () => {
  await app.kill();
  await sound.close();
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

test('three claps at once are heard, seen and counted, and none for a song that is over by then', async () => {
  const { host } = app;
  const display = await app.display();
  const points = () =>
    host.evaluate(async () => (await qmr.getState()).points?.accounts.map((account) => account.points));

  // Asked again until it is accepted. The poll ends at the first success, so a second call can't
  // pause the song again.
  await expect.poll(() => host.evaluate(() => qmr.playPause()), patiently).toEqual({ ok: true });
  const [before = 0] = (await points()) ?? [];
  // It stands for a moment only.
  const seen = display.waitForSelector('.applause ::-p-text(Applause)');
  // Four triggers go out together: three are accepted and the fourth is refused.
  expect(await host.evaluate(() => Promise.all([1, 2, 3, 4].map(() => qmr.applause.trigger())))).toEqual([
    ...[1, 2, 3].map(() => ({ ok: true })),
    { ok: false, error: 'Three applause tracks are already playing.' },
  ]);
  await seen;
  // The three claps add 10, 15 and 25, so 50 in all; the refused one adds nothing.
  expect(await points()).toEqual([before + 10 + 15 + 25]);

  // The first three claps must have ended, or the next one would be refused for their number
  // instead.
  await wait(LONGEST_CLAP_MS);
  const late = await host.evaluate(async () => {
    const { playback } = await qmr.getState();
    // Not awaited here, so that the skip is sent while this clap is still under way.
    const clap = qmr.applause.trigger();
    await qmr.command({ type: 'skip', generationId: playback?.generationId ?? '', confirmed: true });
    return clap;
  });
  expect(late).toEqual({ ok: false, error: expect.stringMatching(/^The song changed /) });
  expect(await points()).toEqual([before + 10 + 15 + 25]);
  expect(await app.quit()).toBe(0);
});
