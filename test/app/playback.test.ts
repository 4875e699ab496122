/*
 * Plays songs in the real application and checks that the host's state and the video on the singer
 * display agree, also when a process dies or hangs, a monitor or drive disappears, or a file
 * changes. Each test fills a fresh profile with prepareNight before startNight opens it, because
 * the application finds its songs and requests there. Commands go through qmr in the host window;
 * their effect is read from there and from the display's video element. The windows and the main
 * process learn of a change at different times, so many checks poll.
 */
import { copyFileSync, mkdtempSync, readFileSync, renameSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { CDPSession, Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { Store } from '../../src/main/store/store.ts';
import { click, readWarning } from './hands.ts';
import { prepareNight, songFile } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

let profile = '';
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-playback-'));
});
// Vitest runs this before the kill that startNight registers. After a failed test the application
// may still be writing here, and the retries bridge the time until the folder can be removed.
afterEach(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));

const screens = [
  { width: 1280, height: 800 },
  { width: 1280, height: 720 },
];
/**
 * A poll of Vitest gives up after one second by default, too soon for a player that has to load.
 */
const patiently = { timeout: 60_000 };

const RELINK = 'The song file has changed since import. Relink the original file before playing.';

async function startNight(): Promise<{ readonly app: StartedApp; readonly display: Page }> {
  const app = await startApp({ profile, screens });
  onTestFinished(app.kill);
  return { app, display: await app.display() };
}

/**
 * It toggles, so each test has to know whether the song is playing before it calls this.
 */
const playPause = (host: Page) => host.evaluate(() => qmr.playPause());
const positionOf = (host: Page) => host.evaluate(() => qmr.getTimeline().then(({ position }) => position));
/**
 * Undefined when nothing is on, as after Stop.
 */
const statusOf = (host: Page) => host.evaluate(() => qmr.getState().then(({ playback }) => playback?.status));
const isPaused = (display: Page) => display.evaluate(() => document.querySelector('video')?.paused);

/** That of the singers. */
async function unplugMonitor(display: Page): Promise<CDPSession> {
  // The session is returned because it belongs to the display's page and can still be asked for
  // its window once the monitor is gone.
  const desktop = await display.createCDPSession();
  const { screenInfos } = await desktop.send('Emulation.getScreenInfos');
  const ofSingers = screenInfos.find(({ isPrimary }) => !isPrimary);
  await desktop.send('Emulation.removeScreen', { screenId: ofSingers?.id ?? '' });
  return desktop;
}

test('two singers with three songs each are sung in fair rounds after one Play', async () => {
  const songs = ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => ({ id, seconds: 1 }));
  const requests = [
    ['Ana', 'a'],
    ['Ana', 'b'],
    ['Ana', 'c'],
    ['Bo', 'd'],
    ['Bo', 'e'],
    ['Bo', 'f'],
  ] as const;
  // With autoAdvance one Play is enough for all six songs. The requests are in the order of the
  // singers, Ana's three and then Bo's, so the fair order a, d, b, e, c, f can't come from the
  // queue as it was written.
  prepareNight(profile, { songs, requests, settings: { autoAdvance: true } });
  const { app } = await startNight();
  expect(await playPause(app.host)).toEqual({ ok: true });
  const statuses = () =>
    app.host.evaluate(() => qmr.getState().then((show) => show.requests.map(({ status }) => status)));
  await expect.poll(statuses, { timeout: 150_000 }).toEqual(Array(6).fill('completed'));
  expect(await app.quit()).toBe(0);

  // Read only after the application has quit, so that the history is complete and the database is
  // no longer in use.
  const store = new Store(join(profile, 'show.sqlite'));
  const { history } = store.collections.snapshot();
  store.close();
  const sung = history.toSorted((one, other) => one.at.localeCompare(other.at));
  expect(sung.map(({ versionId, outcome }) => `${versionId} ${outcome}`)).toEqual(
    ['a', 'd', 'b', 'e', 'c', 'f'].map((id) => `${id} completed`),
  );
});

test('a song survives the death of the application, of the singer display, and the loss of its monitor', async () => {
  prepareNight(profile, { songs: [{ id: 'a', seconds: 300 }], requests: [['Ana', 'a']], settings: {} });
  const first = await startNight();
  await playPause(first.app.host);
  // The number makes the check after the restart mean something: from 5.5 seconds, at most 5 may
  // be lost, so the song must stand beyond 0.5. A song that began anew at 0 would fail.
  await expect.poll(() => positionOf(first.app.host), patiently).toBeGreaterThan(5.5);
  const position = await positionOf(first.app.host);
  await first.app.kill();

  const { app, display } = await startNight();
  expect(await statusOf(app.host)).toBe('paused');
  expect(await positionOf(app.host)).toBeGreaterThan(position - 5);
  expect(await playPause(app.host)).toEqual({ ok: true });
  await expect.poll(() => positionOf(app.host), patiently).toBeGreaterThan(position);

  const session = await display.createCDPSession();
  // A crashed page can't answer properly, so the call isn't awaited, and its rejection is caught
  // lest it fail the test.
  session.send('Page.crash').catch(() => {});
  expect(await readWarning(app.host)).toContain('Singer display closed');
  expect(await statusOf(app.host)).toBe('paused');
  expect(await playPause(app.host)).toEqual({ ok: true });
  // The crashed page is of no use any more; this is the one that Play has opened.
  const reopened = await app.display();
  await expect.poll(() => isPaused(reopened), patiently).toBe(false);

  const desktop = await unplugMonitor(reopened);
  expect(await readWarning(app.host)).toContain('Singer display closed');
  // Two windows: each hears of it in its own time.
  await expect.poll(() => isPaused(reopened), patiently).toBe(true);
  expect(await playPause(app.host)).toEqual({ ok: true });
  await expect.poll(() => isPaused(reopened), patiently).toBe(false);
  // The same window plays on, now at the left edge of the remaining screen and no longer in full
  // screen.
  const { bounds } = await desktop.send('Browser.getWindowForTarget');
  expect(bounds).toMatchObject({ left: 0, windowState: 'normal' });
  expect(await app.quit()).toBe(0);
});

test('a song whose drive was gone for a while goes on with one Play, where it was left and as slowly', async () => {
  prepareNight(profile, { songs: [{ id: 'a', seconds: 300 }], requests: [['Ana', 'a']], settings: {} });
  const { app, display } = await startNight();
  const { host } = app;
  const drive = join(profile, 'songs');
  const unplugged = join(profile, 'unplugged');
  const song = () =>
    display.$eval('video', ({ currentTime, playbackRate, error }) => ({
      position: currentTime,
      tempo: playbackRate,
      hasFailed: error !== null,
    }));
  await playPause(host);
  await host.click('[aria-label^="Key and Tempo"]');
  await click(host, 'Decrease tempo by five percentage points', 'button');
  await expect.poll(song, patiently).toMatchObject({ tempo: 0.95 });
  const player = await display.$('video');
  // The song is playing, so this pauses and resumes it. An ordinary pause must keep the video
  // element, whereas the loss of the drive below must replace it.
  for (const _ of ['pause', 'play']) await playPause(host);
  expect(await player?.evaluate(({ isConnected }) => isConnected)).toBe(true);

  // A player that has noticed it was always replaced.
  let hasNoticed = true;
  // Whether the player has met an error by the time the drive is back depends on timing. The
  // rounds go on until one in which it hasn't, and that round is checked like the others.
  while (hasNoticed) {
    renameSync(drive, unplugged);
    expect(await readWarning(host)).toContain('Song source changed or became unavailable');
    renameSync(unplugged, drive);
    const { position, hasFailed } = await song();
    hasNoticed = hasFailed;
    const broken = await display.$('video');
    expect(await playPause(host)).toEqual({ ok: true });
    // The old element has to leave the page before the position is read, or the checks below could
    // be about the broken player.
    await expect.poll(() => broken?.evaluate(({ isConnected }) => isConnected), patiently).toBe(false);
    expect((await song()).position).toBeGreaterThan(position - 1);
    await expect.poll(async () => (await song()).position, patiently).toBeGreaterThan(position + 2);
    expect(await song()).toMatchObject({ tempo: 0.95, hasFailed: false });
  }
  expect(await app.quit()).toBe(0);
});

test('Pause and Stop silence the room at once while the main process hangs, and count afterwards', async () => {
  prepareNight(profile, { songs: [{ id: 'a', seconds: 60 }], requests: [['Ana', 'a']], settings: {} });
  const { app, display } = await startNight();
  for (const [button, status] of [
    ['Play/Pause', 'paused'],
    ['Stop', undefined],
  ] as const) {
    await playPause(app.host);
    await expect.poll(() => isPaused(display), patiently).toBe(false);
    // Only the main process is frozen. The windows run in processes of their own, so the click
    // still arrives and the display has to fall silent without any answer from the main process.
    process.kill(app.processId, 'SIGSTOP');
    await click(app.host, button, 'button');
    await expect.poll(() => isPaused(display), patiently).toBe(true);
    process.kill(app.processId, 'SIGCONT');
    // After the process wakes, the button must have counted there too. The first round leaves the
    // song paused, so Play at the start of the second resumes it for Stop.
    await expect.poll(() => statusOf(app.host), patiently).toBe(status);
  }
  expect(await app.quit()).toBe(0);
});

test('files that change, hasty hands, and a stop while a large file is checked', async () => {
  const songs = [
    { id: 'a', seconds: 60 },
    { id: 'b', seconds: 30 },
  ];
  prepareNight(profile, { songs, requests: [['Ana', 'a']], settings: {} });
  const original = readFileSync(songFile(profile, 'a'));
  // Replaced while the application isn't running, so only a check at Play can find it out.
  copyFileSync(songFile(profile, 'b'), songFile(profile, 'a'));
  const { app, display } = await startNight();
  expect(await playPause(app.host)).toEqual({ ok: false, error: RELINK });

  // Reading it takes minutes.
  truncateSync(songFile(profile, 'a'), 2 ** 38);
  // Not awaited, because it answers only when the check is over or cancelled. The poll then waits
  // until another command is refused, so that the stop can't arrive before the Play.
  const played = playPause(app.host);
  await expect.poll(() => app.host.evaluate(() => qmr.command({ type: 'stage' }))).toMatchObject({ ok: false });
  await app.host.evaluate(() => qmr.command({ type: 'stop' }));
  expect(await played).toEqual({ ok: false, error: 'Playback was cancelled.' });
  // Only a display in sight can lose its monitor.
  await app.host.evaluate(() => qmr.openDisplay());
  const unseen = playPause(app.host);
  await expect.poll(() => app.host.evaluate(() => qmr.command({ type: 'stage' }))).toMatchObject({ ok: false });
  await unplugMonitor(display);
  expect(await unseen).toEqual({ ok: false, error: 'Playback was cancelled.' });
  expect(await statusOf(app.host)).toBeUndefined();

  // The same bytes are enough to play again, although the file has been written anew.
  writeFileSync(songFile(profile, 'a'), original);
  expect(await playPause(app.host)).toEqual({ ok: true });
  // The player had loaded the other file.
  await expect.poll(() => display.$eval('video', ({ duration }) => Math.round(duration)), patiently).toBe(60);
  // Pauses of 0, 7, 14 and up to 63 ms let the presses meet the player in different states. Some
  // may fail, which is no concern here.
  for (let press = 0; press < 10; press += 1) {
    await app.host.evaluate((pause) => new Promise((resolve) => setTimeout(resolve, pause)), press * 7);
    playPause(app.host).catch(() => {});
  }
  await playPause(app.host);
  // Which state the presses end in is left open; only the host and the display must agree on it.
  const status = await statusOf(app.host);
  await expect.poll(() => isPaused(display), patiently).toBe(status === 'paused');
  // The song must be playing when its file is replaced.
  if (status === 'paused') await playPause(app.host);

  // The new file lasts 30 seconds, so the position 50 below exists in the song that was loaded but
  // not in what now lies on the disk.
  copyFileSync(songFile(profile, 'b'), songFile(profile, 'a'));
  await app.host.evaluate(async () => {
    const { generation } = await qmr.getTimeline();
    await qmr.seek({ generation: generation ?? '', position: 50 });
  });
  expect(await readWarning(app.host)).toContain('Song source changed or became unavailable');
  expect(await statusOf(app.host)).toBe('paused');
  expect(await app.quit()).toBe(0);
});
