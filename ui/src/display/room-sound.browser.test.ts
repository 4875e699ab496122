/*
 * Plays music and applause through a display page and measures what arrives at the outputs of a
 * sound server. Commands go straight to the listeners in the page, and told picks the answers of
 * one kind out of the list of what the page has sent. The first two tests share one page and build
 * on each other: the music that the first leaves playing is what the second sees end. The last
 * test ends that page, so it has to stay last.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ApplauseRequest, BumperCommand } from '../../../src/bridges/display-sounds.ts';
import { makeSong } from '../../../test/app/karaoke-night.ts';
import {
  type DisplayPage,
  type DisplayPages,
  displayState,
  openDisplayPages,
} from '../../../test/display-page/open-display-pages.ts';
import { type SoundServer, startSoundServer } from '../../../test/fixtures/sound-server.ts';

const patiently = { timeout: 20_000 };
const HEARD = 0.02;

let folder = '';
let sound: SoundServer;
let unplugBooth: () => void;
let pages: DisplayPages;
let display: DisplayPage;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'melvane-music-'));
  makeSong(join(folder, 'a.mp4'), { id: 'a', seconds: 60 });
  sound = await startSoundServer();
  sound.plugIn('room');
  unplugBooth = sound.plugIn('booth');
  pages = await openDisplayPages(folder);
  display = await pages.open();
  await display.show(displayState({}));
});
afterAll(async () => {
  await pages.close();
  await sound.close();
  rmSync(folder, { recursive: true });
});

/** Several at once, as fast as messages come. */
const command = (...commands: readonly BumperCommand[]) =>
  display.page.evaluate((all) => {
    for (const one of all) standIn.listeners.onBumperCommand?.(one);
  }, commands);
const start = (id: string, song = 'a', deviceId = ''): BumperCommand => ({
  id,
  action: 'start',
  generation: id,
  src: `qmr-media://play/${song}`,
  volume: 1,
  deviceId,
  fadeMs: 500,
});
const applaud = (...requests: readonly ApplauseRequest[]) =>
  display.page.evaluate((all) => {
    for (const one of all) standIn.listeners.onApplause?.(one);
  }, requests);
const told = async (name: string) =>
  (await display.told()).flatMap(([member, value]) => (member === name ? [value] : []));

test('each command for music is answered once and in order, and the last one counts', async () => {
  const cancelled = { ok: false, error: 'Bumper playback was cancelled.' };
  // The stop 2 cancels 1, and the stop 5 cancels both 3 and 4. So 3 is told of as cancelled,
  // although there is no file for it either.
  await command(start('1'), { id: '2', action: 'stop' }, start('3', 'lost'), start('4'), { id: '5', action: 'stop' });
  await expect
    .poll(() => told('bumperAck'), patiently)
    .toEqual([
      { id: '1', ...cancelled },
      { id: '2', ok: true },
      { id: '3', ...cancelled },
      { id: '4', ...cancelled },
      { id: '5', ok: true },
    ]);
  expect(await sound.loudness('room')).toBe(0);

  // No stop follows here, so 6 gets as far as its missing file and says so, and 7 plays all the
  // same. The five answers from above are cut off by slice(5).
  await command(start('6', 'lost'), start('7'));
  await expect
    .poll(async () => (await told('bumperAck')).slice(5), patiently)
    .toEqual([
      { id: '6', ok: false, error: 'This track can’t be played. Check that its file is still there, then try again.' },
      { id: '7', ok: true },
    ]);
  await expect.poll(() => sound.loudness('room'), patiently).toBeGreaterThan(HEARD);

  await display.silence('everything');
  await expect.poll(() => sound.loudness('room'), patiently).toBe(0);
  await display.silence('nothing');
  await expect.poll(() => sound.loudness('room'), patiently).toBeGreaterThan(HEARD);
});

test('with the outputs all music and applause ends, neither plays to one that is gone, and applause finds another', async () => {
  // Outputs are known to a page by an id of the browser's, so the booth is looked up by its label,
  // which is the name it was plugged in with.
  const booth = await display.page.evaluate(async () => {
    const devices = await navigator.mediaDevices.enumerateDevices();
    return devices.find(({ label }) => label === 'booth')?.deviceId ?? '';
  });
  await applaud({ id: '1', volume: 1, outputId: booth });
  // It sounds for seven seconds only.
  await expect.poll(() => told('applauseResult'), patiently).toHaveLength(1);
  // While 1 sounds in the booth, 2 and 3 ask for another output and take up the two places left of
  // three. So 4 is refused at once, and its answer comes before theirs.
  await applaud(...['2', '3', '4'].map((id) => ({ id, volume: 1, outputId: '' })));
  const later = { ok: false, error: 'Wait for applause to finish before changing the audio output.' };
  await expect
    .poll(() => told('applauseResult'), patiently)
    .toEqual([
      { id: '1', ok: true, durationMs: expect.any(Number) },
      { id: '4', ok: false, error: 'Three applause tracks are already playing.' },
      { id: '2', ...later },
      { id: '3', ...later },
    ]);
  await expect.poll(() => sound.loudness('booth'), patiently).toBeGreaterThan(HEARD);

  unplugBooth();
  // Generation 7 is the music from the test before. It was started with no output named and is
  // heard in the room, yet it ends when the booth goes.
  await expect.poll(() => told('bumperEvent'), patiently).toEqual([{ type: 'error', generation: '7' }]);
  await expect.poll(() => sound.loudness('room'), patiently).toBe(0);
  const gone = {
    ok: false,
    error: 'The selected audio output is unavailable. Choose an output in Preferences.',
  };
  await command(start('8', 'a', booth));
  await applaud({ id: '5', volume: 1, outputId: booth });
  await expect.poll(async () => (await told('bumperAck')).at(-1), patiently).toEqual({ id: '8', ...gone });
  await expect.poll(async () => (await told('applauseResult')).at(-1), patiently).toEqual({ id: '5', ...gone });

  await applaud({ id: '6', volume: 1, outputId: '' });
  await expect.poll(() => sound.loudness('room'), patiently).toBeGreaterThan(HEARD);
});

test('an output that ended the page, as half of a character does, is not tried again by the next one', async () => {
  // Listened for before the command is sent, as the page may be gone before another line runs
  // here.
  const crash = new Promise((resolve) => display.page.once('error', resolve));
  // The call can't be answered by a page that has ended. Its failure is expected, and waiting for
  // it here would fail the test.
  command(start('9', 'a', '\ud800')).catch(() => {});
  await crash;
  const next = await pages.open();
  await next.show(displayState({}));
});
