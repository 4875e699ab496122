/*
 * Drives the display's page in a real browser and listens to what arrives at a sound server's
 * outputs. The parts are pure tones made once by ffmpeg, so the pitch tells which of them is
 * heard. Server, files and browser serve all tests, while each test opens its own page. A test
 * shows the page a state as the host would, then polls sound, events or picture until they fit,
 * since loading and playing take their time.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import type { DisplayEvent } from '../../../../src/bridges/display-event.ts';
import type { DisplayStems } from '../../../../src/bridges/display-state.ts';
import type { Lyrics } from '../../../../src/domain/songs/lyrics.ts';
import {
  type DisplayPage,
  type DisplayPages,
  displayState,
  openDisplayPages,
  playing,
} from '../../../../test/display-page/open-display-pages.ts';
import { type SoundServer, startSoundServer } from '../../../../test/fixtures/sound-server.ts';
import { keepAway } from '../keep-away.fixture.ts';
import { fade } from './fade.ts';

declare global {
  /** How often the page has drawn words. */
  var drawings: number;
}

const patiently = { timeout: 20_000 };
const HEARD = 0.05;
/**
 * Longer than the eight seconds that the player decodes ahead, so a song can't be heard to its end
 * from its first pieces alone.
 */
const SECONDS = 21;

let folder = '';
let sound: SoundServer;
let pages: DisplayPages;
let display: DisplayPage;

/** One tone. */
function makeStem(id: string, tone: string, ...codec: readonly string[]): void {
  const source = `aevalsrc=${tone}:s=48000:d=${SECONDS}`;
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, ...codec, join(folder, `${id}.ogg`)]);
}

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'melvane-stems-'));
  const vorbis = ['-c:a', 'libvorbis', '-q:a', '6'];
  makeStem('low', '0.4*sin(300*2*PI*t)', ...vorbis);
  makeStem('high', '0.4*sin(900*2*PI*t)', ...vorbis);
  makeStem('wave', '0.4*sin(3000*2*PI*t)', ...vorbis);
  // The same tone as `wave` with its sign turned, and in another codec. The two cancel out only if
  // both are decoded and placed to the same sample: one sample apart at 48000 Hz they would leave
  // a tone of amplitude 2 × 0.4 × sin(π/16), about 0.16.
  makeStem('opposite', '-0.4*sin(3000*2*PI*t)', '-c:a', 'libopus', '-b:a', '160k');
  sound = await startSoundServer();
  sound.plugIn('room');
  pages = await openDisplayPages(folder);
});
afterAll(async () => {
  await pages.close();
  await sound.close();
  rmSync(folder, { recursive: true });
});
beforeEach(async () => {
  display = await pages.open();
});
afterEach(() => display.page.close());

const LYRICS: Lyrics = {
  durationSeconds: SECONDS,
  bounds: { x: 0, y: 0, width: 640, height: 360 },
  pages: [],
  countIns: [],
};
/**
 * The parts stand in the order of the keys in `volumes`. `changes` comes last and so wins over the
 * defaults. Calls with the same generation adjust the song that is there.
 */
const play = (volumes: Readonly<Record<string, number>>, changes: Partial<DisplayStems> = {}) => {
  const { src: _, ...performance } = playing({});
  const stems = Object.entries(volumes).map(([id, volume]) => ({ src: `qmr-media://stem/${id}`, volume }));
  const playback: DisplayStems = { ...performance, kind: 'stems', stems, lyrics: LYRICS, backdrop: null, ...changes };
  return display.show(displayState({ playback }));
};
/**
 * In hundreds of hertz, and 0 for silence, so one poll can wait for either. The tone of 300 Hz
 * gives 3, and so does whatever is measured between 250 and 350.
 */
const pitch = async () => ((await sound.loudness('room')) < HEARD ? 0 : Math.round((await sound.pitch('room')) / 100));
/**
 * The list grows during a test: a later expectation names the total so far, not what is new.
 */
const reports = async <Type extends DisplayEvent['type']>(type: Type) =>
  (await display.events()).filter((event): event is Extract<DisplayEvent, { type: Type }> => event.type === type);

test('each part is as loud as the host wants it, at once', async () => {
  await play({ low: 1, high: 0 });
  await expect.poll(pitch, patiently).toBe(3);
  await play({ low: 0, high: 1 });
  await expect.poll(pitch, patiently).toBe(9);
  await play({ low: 0, high: 1 }, { status: 'paused' });
  await expect.poll(pitch, patiently).toBe(0);
  await play({ low: 1, high: 0 });
  await expect.poll(pitch, patiently).toBe(3);
  await display.show(displayState({}));
  await expect.poll(pitch, patiently).toBe(0);
  expect(await reports('error')).toEqual([]);
});

test('the parts stay together to the sample, from piece to piece: one that is the opposite of the other silences it', async () => {
  await play({ wave: 1, opposite: 0 });
  // The tone must be heard alone first, or the silence that follows would prove nothing.
  await expect.poll(pitch, patiently).toBe(30);
  await play({ wave: 1, opposite: 1 });
  await expect.poll(() => sound.loudness('room'), patiently).toBeLessThan(HEARD);
  const position = async () => (await reports('timeline')).at(-1)?.position ?? 0;
  // Ten seconds lie beyond what is decoded before the start, so pieces that are added while the
  // song goes on are checked too.
  while ((await position()) < 10) expect(await sound.loudness('room')).toBeLessThan(HEARD);
});

test('the parts are heard on the chosen output alone; when that is gone, nowhere until the host goes on', async () => {
  const unplugBooth = sound.plugIn('booth');
  // Only the browser knows the id of an output, so the page looks it up by its label. The browser
  // notices a new output a little later, and until then the answer is empty.
  const findBooth = () =>
    display.page.evaluate(async () => {
      const devices = await navigator.mediaDevices.enumerateDevices();
      return devices.find(({ label }) => label === 'booth')?.deviceId ?? '';
    });
  await expect.poll(findBooth, patiently).not.toBe('');
  const outputId = await findBooth();
  await play({ low: 1 }, { outputId });
  await expect.poll(() => sound.loudness('booth'), patiently).toBeGreaterThan(HEARD);
  expect(await sound.loudness('room')).toBe(0);

  unplugBooth();
  await expect.poll(() => reports('output-error'), patiently).toMatchObject([{ revision: 1 }]);
  // Losing the chosen output mustn't send the song to another one that the room may hear.
  expect(await sound.loudness('room')).toBe(0);
  // The host's way back: it pauses, tells that the output of this revision is dealt with, and
  // plays again. This time the booth isn't asked for, and the room is heard.
  await play({ low: 1 }, { status: 'paused' });
  await display.recoverOutput({ generation: 'one', revision: 1 });
  await play({ low: 1 });
  await expect.poll(pitch, patiently).toBe(3);
});

test('the parts come back to the chosen output when the system takes them along to a new one', async () => {
  const outputId = await display.page.evaluate(async () => {
    const devices = await navigator.mediaDevices.enumerateDevices();
    return devices.find(({ label }) => label === 'room')?.deviceId ?? '';
  });
  await play({ low: 1 }, { outputId });
  await expect.poll(pitch, patiently).toBe(3);
  const { isAway, comeBack } = await keepAway(display);
  onTestFinished(sound.plugInHeadset('headset'));
  // Pitch in the room, then whether the headset sounds. [0, false] is silence on both, and [3,
  // false] means that the tone is back in the room alone.
  const heard = async () => [await pitch(), (await sound.loudness('headset')) > HEARD];
  await expect.poll(isAway, patiently).toBe(true);
  await expect.poll(heard, patiently).toEqual([0, false]);
  await comeBack();
  await expect.poll(heard, patiently).toEqual([3, false]);
  // Being moved by the system is no failure, so the host hears nothing of it.
  expect(await reports('output-error')).toEqual([]);
});

test('an output that fails for a moment is reported, and the host can go on', async () => {
  await play({ low: 1 });
  await expect.poll(pitch, patiently).toBe(3);
  sound.breakOff();
  await expect.poll(() => reports('output-error'), patiently).toMatchObject([{ revision: 1 }]);
  await play({ low: 1 }, { status: 'paused' });
  await display.recoverOutput({ generation: 'one', revision: 1 });
  await play({ low: 1 });
  await expect.poll(pitch, patiently).toBe(3);
});

test('a volume changes without a click', async () => {
  // The source of `fade` is pasted into the page as text, so it can't use anything from outside
  // its own body. A constant 1 goes through the gain, which makes each rendered sample the gain
  // itself. `subarray(1)` shifts the places by one, so `samples[place]` is the sample before.
  const largestStep = await display.page.evaluate(`(async () => {
    ${fade}
    const context = new OfflineAudioContext(1, 48_000, 48_000);
    const sound = new ConstantSourceNode(context);
    const volume = new GainNode(context);
    sound.connect(volume).connect(context.destination);
    sound.start();
    fade(volume.gain, 1, 0, 0);
    void context.suspend(0.5).then(() => {
      fade(volume.gain, 0, context.currentTime, 0.015);
      return context.resume();
    });
    const samples = (await context.startRendering()).getChannelData(0);
    return Math.max(...samples.subarray(1).map((sample, place) => Math.abs(sample - samples[place])));
  })()`);
  // A jump from 1 to 0 would give a step of 1. Spread evenly over 0.015 s, which is 720 samples,
  // each step would be about 0.0014.
  expect(largestStep).toBeLessThan(0.01);
});

test('the host takes away what lies behind the words, and brings it back, while the song goes on', async () => {
  for (const backdrop of ['qmr-media://play/waves', null, 'qmr-media://play/waves']) {
    await play({ low: 1 }, { backdrop });
    // Counts only a video directly before the canvas, so it also shows that the words lie on top
    // and that the former backdrop is gone. There is no poll, because the change is made at once.
    const behindWords = await display.page.$$eval('.video video:has(+ canvas)', (videos) => videos.length);
    expect(behindWords).toBe(backdrop === null ? 0 : 1);
  }
  await expect.poll(pitch, patiently).toBe(3);
});

test('the words look as if each frame drew them all, and nothing is drawn while nothing moves', async () => {
  const sing = (startSeconds: number, text: string) => ({ startSeconds, endSeconds: startSeconds + 1, text });
  const colors = { isFirstSingers: true, sungColor: null, unsungColor: null };
  const page = {
    ...{ ...colors, startSeconds: 1, endSeconds: 8, rightToLeft: false },
    fadeIn: { startSeconds: 1, durationSeconds: 0 },
    fadeOut: { startSeconds: 7, durationSeconds: 1 },
    lines: [
      { box: null, leadIn: { x: 0, startSeconds: 2 }, syllables: [sing(3, 'Seven'), sing(4, 'teen')] },
      { box: null, leadIn: null, syllables: [sing(5, 'umbrel'), sing(6, 'las')] },
      // Each reaches a little further into the first line.
      ...Array.from({ length: 40 }, (_, place) => ({
        box: { x: 15 * place, y: 155 + place / 4, width: 30, height: 50 },
        leadIn: null,
        syllables: [sing(20, 'g')],
      })),
    ],
  };
  const countIn = { ...colors, startSeconds: 0, endSeconds: 3, stepSeconds: 1, steps: 3, box: null };
  const lyrics = { ...LYRICS, pages: [page], countIns: [countIn] };
  await play({ low: 1 }, { status: 'paused', lyrics });
  await expect.poll(() => reports('timeline'), patiently).not.toEqual([]);
  // Counts drawings by their `clearRect`, of which one drawing makes exactly one. The real method
  // still runs, so the picture stays as it is.
  await display.page.evaluate(() => {
    const { clearRect } = CanvasRenderingContext2D.prototype;
    drawings = 0;
    CanvasRenderingContext2D.prototype.clearRect = function (...place) {
      drawings += 1;
      clearRect.apply(this, place);
    };
  });
  // Three frames give the page time to draw what is due, and to show whether it draws more than
  // that.
  const look = () =>
    display.page.evaluate(async () => {
      for (let frame = 0; frame < 3; frame += 1) await new Promise(requestAnimationFrame);
      return { drawings, picture: document.querySelector('canvas')?.toDataURL() };
    });
  // These places fall into the count-in, the lead-in, the same syllable twice, the second line,
  // the fade-out and the time after the page. From 5.6 to 4.5 the song goes back, so words already
  // sung must become unsung again.
  for (const position of [0.5, 1.5, 2.5, 3.5, 3.7, 5.2, 5.6, 4.5, 7.5, 9]) {
    await display.seek({ id: `${position}`, generation: 'one', position });
    const shown = await look();
    // All is drawn.
    await display.page.$eval('canvas', (canvas) => canvas.dispatchEvent(new Event('contextrestored')));
    const whole = await look();
    // One more drawing, and no other: while the song stands still, the frames in between drew
    // nothing.
    expect(whole.drawings).toBe(shown.drawings + 1);
    // The picture that was drawn bit by bit must equal the one drawn as a whole.
    expect(whole.picture === shown.picture, `at ${position} s`).toBe(true);
  }
  // At 9 s the page of words, which ends at 8 s, is over. The song may then go on past 10 s
  // without a single drawing.
  const still = await look();
  await play({ low: 1 }, { lyrics });
  await expect.poll(async () => (await reports('timeline')).at(-1)?.position, patiently).toBeGreaterThan(10);
  expect(await look()).toEqual(still);
});

test('the host goes to another place, the song ends, and resumed there or taken back it ends again', async () => {
  await play({ low: 1 });
  await expect.poll(pitch, patiently).toBe(3);
  // One second past the end is refused and leaves the song where it is. The next seek, one second
  // before the end, must still work.
  await display.seek({ id: 'beyond', generation: 'one', position: SECONDS + 1 });
  await display.seek({ id: 'end', generation: 'one', position: SECONDS - 1 });
  await expect
    .poll(() => reports('seek-result'), patiently)
    .toMatchObject([
      { id: 'beyond', ok: false },
      { id: 'end', ok: true },
    ]);
  await expect.poll(() => reports('ended'), patiently).toHaveLength(1);
  expect((await reports('ended'))[0]?.position).toBeCloseTo(SECONDS, 1);
  // Played from its very end, the song starts 0.05 s before it, and so it ends a second time.
  await play({ low: 1 }, { status: 'paused' });
  await play({ low: 1 });
  await expect.poll(() => reports('ended'), patiently).toHaveLength(2);
  // The host still wants the song to play, so after the end a seek back is enough to hear it
  // again.
  await display.seek({ id: 'back', generation: 'one', position: SECONDS - 3 });
  await expect.poll(pitch, patiently).toBe(3);
  await expect.poll(() => reports('ended'), patiently).toHaveLength(3);
});

// No file was made for `lost`, so it can't be fetched. Thirteen parts are one more than the player
// takes, and it refuses them before it fetches any.
test.each([
  ['decode', { low: 1, lost: 1 }],
  ['requires-premix', Object.fromEntries(Array.from({ length: 13 }, (_, index) => [`stem${index}`, 1]))],
])('a song that can’t be played is reported once: %s', async (code, stems) => {
  await play(stems, { position: 7 });
  await expect.poll(() => reports('error'), patiently).toHaveLength(1);
  // The song never began, so the place told is the one where it was left.
  expect(await reports('error')).toMatchObject([{ code, position: 7 }]);
  expect(await sound.loudness('room')).toBe(0);
});
