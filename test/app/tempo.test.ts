/*
 * Slows a song down in the host's window and follows the change to where it counts: the speed of
 * the display's video and the pitch at the audio output. It then saves the tempo for the singer
 * and the track, skips, and starts the same singer's second request for that song. This one must
 * begin at the saved tempo without another click.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { startSoundServer } from '../fixtures/sound-server.ts';
import { click } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { startApp } from './start-app.ts';

const patiently = { timeout: 60_000 };

const tempoOf = (host: Page) => host.evaluate(() => qmr.getTrackAdjustments().then(({ tempo }) => tempo));

/** How many seconds of the song pass in one. */
function paceOf(display: Page): Promise<number> {
  // Measured in the page with its own clock, and divided by the time that really passed, since a
  // timer may fire late. If 3.6 s of the song pass in 4 s, the pace is 0.9. Without a video it is
  // 0.
  return display.evaluate(async () => {
    const video = document.querySelector('video');
    const now = () => ({ at: performance.now() / 1000, position: video?.currentTime ?? 0 });
    const start = now();
    await new Promise((resolve) => setTimeout(resolve, 4000));
    const end = now();
    return (end.position - start.position) / (end.at - start.at);
  });
}

test('a song that is too fast is slowed down, keeps its pitch, and begins that way the next time', async () => {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-tempo-'));
  // Vitest runs these clean-ups in reverse order: the application is killed, the sound server
  // closed, and the profile removed last.
  onTestFinished(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  // The same singer and song twice, because the second performance has to find what was saved in
  // the first.
  const requests = [
    ['Ana', 'a'],
    ['Ana', 'a'],
  ] as const;
  const settings = { autoAdvance: false };
  prepareNight(profile, { songs: [{ id: 'a', seconds: 120 }], requests, settings });
  const sound = await startSoundServer();
  onTestFinished(sound.close);
  sound.plugIn('room');
  const app = await startApp({ profile, screens: [{ width: 1440, height: 900 }] });
  onTestFinished(app.kill);
  const { host } = app;
  const display = await app.display();

  expect(await host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
  await expect.poll(() => tempoOf(host), patiently).toMatchObject({ state: 'ready', value: 100 });
  // A precision of -1 allows less than 5 to either side, so 365 to 375. A song slowed to 90%
  // without keeping its pitch would fall to 333 and fail below.
  await expect.poll(() => sound.pitch('room'), patiently).toBeCloseTo(370, -1);

  await host.click('[aria-label^="Key and Tempo"]');
  const slower = 'Decrease tempo by five percentage points';
  // Five points a click, from 100 to 95 to 90. The next click waits until the last value is ready.
  for (const value of [95, 90]) {
    await click(host, slower, 'button');
    await expect.poll(() => tempoOf(host), patiently).toMatchObject({ state: 'ready', value });
  }
  // On a busy machine a song may halt for a moment.
  await expect.poll(() => paceOf(display), patiently).toBeCloseTo(0.9, 1);
  await expect.poll(() => sound.pitch('room'), patiently).toBeCloseTo(370, -1);
  await click(host, 'Save tempo defaults', 'button');
  await click(host, 'Save for User Ana for this track', 'menuitem');
  await host.waitForFunction(() => document.body.textContent?.includes('Saved 90% for Ana on this track.'));

  // Remembered before the skip, to tell the second performance from this one.
  const generationId = await host.evaluate(() => qmr.getTrackAdjustments().then(({ generation }) => generation ?? ''));
  const skipped = await host.evaluate(
    (id) => qmr.command({ type: 'skip', generationId: id, confirmed: true }),
    generationId,
  );
  expect(skipped).toMatchObject({ ok: true });
  // Asked again until it is accepted. Polling ends with the first success, so the song is not
  // paused by a further call.
  await expect.poll(() => host.evaluate(() => qmr.playPause()), patiently).toEqual({ ok: true });
  await expect.poll(() => tempoOf(host), patiently).toMatchObject({ state: 'ready', value: 90 });
  // The first performance stood at 90 too. Only another generation shows that the value was taken
  // over by a new one.
  expect(await host.evaluate(() => qmr.getTrackAdjustments())).not.toMatchObject({ generation: generationId });
  await expect.poll(() => display.$eval('video', ({ playbackRate }) => playbackRate), patiently).toBe(0.9);
});
