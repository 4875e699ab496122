/*
 * Listens to simulated sound outputs while the application plays music between songs, and compares
 * what is heard with what the application says about it. The tests share one profile, one sound
 * server and the outputs plugged in so far, so they depend on their order: the second adds the
 * booth, the third takes the room away and quits, and the fourth starts the application anew with
 * the booth alone.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { type SoundServer, startSoundServer } from '../fixtures/sound-server.ts';
import { click } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

const patiently = { timeout: 60_000 };
/**
 * Music counts as heard above this; silence is checked as exactly zero.
 */
const HEARD = 0.02;
const screens = [{ width: 1280, height: 720 }];

let profile = '';
let sound: SoundServer;
let unplugRoom: () => void;
let app: StartedApp;

beforeAll(async () => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-room-'));
  sound = await startSoundServer();
  // The output has to exist before the application starts. The function that removes it is kept
  // for the third test.
  unplugRoom = sound.plugIn('room');
  prepareNight(profile, {
    songs: ['a', 'b'].map((id) => ({ id, seconds: 6 })),
    requests: [
      ['Ana', 'a'],
      ['Bo', 'b'],
    ],
    settings: { pauseIntervalSeconds: 300 },
  });
  const waltz = join(profile, 'waltz.mp3');
  // Makes five minutes of a plain 300 Hz tone, longer than any wait here, so the track doesn't run
  // out by itself while a test listens. It needs ffmpeg on the path.
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'sine=frequency=300:duration=300', waltz]);
  // Has to be in the profile before the start, so that the application knows the track.
  writeFileSync(join(profile, 'bumper-tracks.json'), JSON.stringify([{ id: 'waltz', name: 'waltz.mp3', path: waltz }]));
  app = await startApp({ profile, screens });
});
afterAll(async () => {
  await app.kill();
  await sound.close();
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

const bumper = () => app.host.evaluate(() => qmr.getBumpers());
const loudness = () => sound.loudness('room');

test('music greets the room, gives way to the song, and comes back after it', async () => {
  await expect.poll(loudness, patiently).toBeGreaterThan(HEARD);
  // The main process hears a moment later than the room.
  await expect
    .poll(bumper, patiently)
    .toMatchObject({ status: { status: 'playing', trackId: 'builtin-zen' }, error: '' });
  expect(await app.host.evaluate(() => qmr.playPause())).toEqual({ ok: true });
  // Asked once, without polling: when Play has answered, the music must already have stopped.
  expect(await bumper()).toMatchObject({ status: { status: 'stopped' }, karaokeActive: true });
  // The song lasts six seconds and the pause after it 300, so the music has time to return before
  // the next song is due.
  await expect.poll(async () => (await bumper()).status.status, patiently).toBe('playing');
  expect(await bumper()).toMatchObject({ karaokeActive: false, error: '' });
  await expect.poll(loudness, patiently).toBeGreaterThan(HEARD);
});

test('another output between two songs silences the room, and the host reads that the next song waits for him', async () => {
  // The way to unplug it is dropped, because the booth stays for the remaining tests.
  sound.plugIn('booth');
  await app.host.waitForSelector(
    'text/The sound outputs changed. The next song won’t start by itself: press Play when you are ready.',
  );
  await expect.poll(loudness, patiently).toBe(0);
});

test('whatever ends the music, it is told once, and the host can play it again', async () => {
  const play = (id: string) => app.host.evaluate((track) => qmr.startBumper(track), id);
  const page = await (await app.display()).createCDPSession();
  await play('waltz');
  await expect.poll(loudness, patiently).toBeGreaterThan(HEARD);
  // Not awaited, since a crashing page may never answer, and the rejection that may follow is
  // expected.
  page.send('Page.crash').catch(() => {});
  await expect.poll(loudness, patiently).toBe(0);
  await expect.poll(bumper, patiently).toMatchObject({
    status: { status: 'stopped' },
    outputReady: false,
    error: 'The singer display closed.',
  });

  // Playing again also clears the error of the crash.
  expect(await play('waltz')).toMatchObject({ status: { status: 'playing' }, error: '' });
  await expect.poll(loudness, patiently).toBeGreaterThan(HEARD);
  unplugRoom();
  await expect.poll(async () => (await bumper()).status.status, patiently).toBe('stopped');
  expect(await bumper()).toMatchObject({
    error: 'Bumper audio could not play or its output changed. Check the output and try again.',
  });
  // Losing the room must not send the music to the other output unasked.
  await expect.poll(() => sound.loudness('booth'), patiently).toBe(0);

  // With the file gone, the failure reaches the caller as a rejection, and the error in the status
  // stays empty: it is told in one place.
  rmSync(join(profile, 'waltz.mp3'));
  await expect(play('waltz')).rejects.toThrow(
    'This track can’t be played. Check that its file is still there, then try again.',
  );
  expect(await bumper()).toMatchObject({ status: { status: 'stopped' }, error: '' });
  await play('builtin-zen');
  await expect.poll(() => sound.loudness('booth'), patiently).toBeGreaterThan(HEARD);
  expect(await app.quit()).toBe(0);
});

test('music greets the room while a song waits, which Stop ends alone; the next Stop ends the music', async () => {
  app = await startApp({ profile, screens });
  expect(await app.host.evaluate(() => qmr.playSongNow('b'))).toEqual({ ok: true });
  // Killed, not quit, in the middle of a song; the next start finds that song waiting.
  await app.kill();
  app = await startApp({ profile, screens });
  const heard = () => sound.loudness('booth');
  const isSongWaiting = () => app.host.evaluate(() => qmr.getState().then(({ playback }) => playback !== null));
  await expect.poll(heard, patiently).toBeGreaterThan(HEARD);
  expect(await isSongWaiting()).toBe(true);

  await click(app.host, 'Stop', 'button');
  await expect.poll(isSongWaiting, patiently).toBe(false);
  // What was on its way to the output already.
  await heard();
  // The reading before this one is thrown away, so that sound from before Stop can't pass for
  // music that plays on.
  await expect.poll(heard, patiently).toBeGreaterThan(HEARD);
  expect(await bumper()).toMatchObject({ status: { status: 'playing' } });
  await click(app.host, 'Stop', 'button');
  await expect.poll(heard, patiently).toBe(0);
  await expect.poll(bumper, patiently).toMatchObject({ status: { status: 'stopped' } });
  expect(await app.quit()).toBe(0);
});
