/*
 * Shows states to a display page and checks three things: what is heard at the outputs of a sound
 * server, what the page reports, and what is on the screen. Each test has a page of its own, so
 * reports are counted from nothing, but the songs and the sound server are shared. An output that
 * a test plugs in must therefore be unplugged by it, and the first two tests depend on their
 * order. Most waits are polls, since sound, devices and video answer late; a plain expect stands
 * where the answer must hold already.
 */
import { copyFileSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import type { DisplayVideo } from '../../../src/bridges/display-state.ts';
import { DEFAULT_SETTINGS } from '../../../src/domain/settings/default-settings.ts';
import { encodePng } from '../../../src/machine/encode-png.ts';
import { makeSong } from '../../../test/app/karaoke-night.ts';
import {
  type DisplayPage,
  type DisplayPages,
  displayState,
  openDisplayPages,
  playing,
} from '../../../test/display-page/open-display-pages.ts';
import { queueDisplayState, turnOf } from '../../../test/display-page/open-queue-display.ts';
import { type SoundServer, startSoundServer } from '../../../test/fixtures/sound-server.ts';
import { keepAway } from './keep-away.fixture.ts';

const patiently = { timeout: 20_000 };
/**
 * What counts as heard. In heardInRoom a false means no louder than this, while tests that need
 * full silence compare with 0.
 */
const HEARD = 0.05;

let folder = '';
let sound: SoundServer;
/**
 * Not a constant: the second test unplugs the room and plugs in a new one, which the tests after
 * it use.
 */
let unplugRoom: () => void;
/**
 * The first test unplugs the booth for good. From then on the room is the only output left, unless
 * a test plugs in another.
 */
let unplugBooth: () => void;
let pages: DisplayPages;
let display: DisplayPage;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'melvane-songs-'));
  // The lengths matter below: a seek to 31 is beyond this song of 30 seconds, and the short one
  // reaches its end within a test.
  makeSong(join(folder, 'a.mp4'), { id: 'a', seconds: 30 });
  makeSong(join(folder, 'short.mp4'), { id: 'b', seconds: 1 });
  sound = await startSoundServer();
  unplugRoom = sound.plugIn('room');
  unplugBooth = sound.plugIn('booth');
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

const play = (changes: Partial<DisplayVideo>) => display.show(displayState({ playback: playing(changes) }));
/**
 * Gives a function, not a number, so that expect.poll can measure anew with each try. Whoever
 * wants one value calls it twice, as heardInRoom does.
 */
const loudness = (output: string) => () => sound.loudness(output);
/** For the rest of the test. */
const plugInHeadset = () => onTestFinished(sound.plugInHeadset('headset'));
/** In the room, and on the headset that would take it along. */
const heardInRoom = async () => [(await loudness('room')()) > HEARD, (await loudness('headset')()) > HEARD];
/**
 * Comes back only once the song is really heard. A headset that is plugged in before that would
 * have no stream to take along.
 */
const playInRoom = async () => {
  const outputId = await idOf('room');
  await play({ outputId });
  await expect.poll(loudness('room'), patiently).toBeGreaterThan(HEARD);
  return outputId;
};
/**
 * The state names the output too, so that the page and the command agree on where music belongs.
 * Without a fade it is at full volume from the start. Its generation is the same as that of the
 * songs, so one expectation fits both in the tests that run for each.
 */
const playMusic = async (deviceId: string) => {
  await display.show(displayState({ outputId: deviceId }));
  await display.page.evaluate((output) => {
    const music = { id: 'one', generation: 'one', src: 'qmr-media://play/a', volume: 1, deviceId: output, fadeMs: 0 };
    standIn.listeners.onBumperCommand?.({ action: 'start', ...music });
  }, deviceId);
};
/**
 * Elements can't leave the page, so their values are copied. Matched against a list of one, the
 * answer also says that there is exactly one video.
 */
const videos = () =>
  display.page.evaluate(() =>
    [...document.querySelectorAll('video')].map(({ paused, muted, currentTime }) => ({ paused, muted, currentTime })),
  );
/** Of two screenshots: how far their colours are apart at most, of 255. */
const differenceBetween = (...screenshots: readonly string[]) =>
  display.page.evaluate(async (pictures) => {
    const colours = pictures.map(async (picture) => {
      const image = Object.assign(new Image(), { src: `data:image/png;base64,${picture}` });
      await image.decode();
      const context = new OffscreenCanvas(image.width, image.height).getContext('2d');
      context?.drawImage(image, 0, 0);
      return context?.getImageData(0, 0, image.width, image.height).data ?? new Uint8ClampedArray();
    });
    const [one, other] = await Promise.all(colours);
    const difference = (colour: number, index: number) => Math.abs(colour - Number(other?.[index]));
    // A picture of 1920 × 1080 has 8,294,400 values, too many to pass as arguments. Differences go
    // from 0 to 255, so the set leaves 256 of them at most.
    return Math.max(...new Set(one?.map(difference)));
  }, screenshots);
/** Of an output or a microphone. Empty: it isn't plugged in. */
const idOf = (name: string) =>
  display.page.evaluate(async (label) => {
    const devices = await navigator.mediaDevices.enumerateDevices();
    return devices.find((device) => device.label === label)?.deviceId ?? '';
  }, name);
/** How often the outputs changed for the room. */
const changes = async () => (await display.told()).filter(([member]) => member === 'bumperDeviceChange').length;
const reports = async (type: string) => (await display.events()).filter((event) => event.type === type);

// Follows one song through two failures. Each failure has a revision, and only a recovery that
// names the latest one lets the song try an output again.
test('a song is heard on the chosen output alone; when that is gone, nowhere until the host goes on', async () => {
  const outputId = await idOf('booth');
  await play({ outputId });
  await expect.poll(loudness('booth'), patiently).toBeGreaterThan(HEARD);
  expect(await sound.loudness('room')).toBe(0);

  unplugBooth();
  await expect
    .poll(() => reports('output-error'), patiently)
    .toMatchObject([
      {
        revision: 1,
        position: expect.any(Number),
        message: 'Audio devices changed. Check the output in Preferences, then resume when ready.',
      },
    ]);
  await expect.poll(() => display.told(), patiently).toContainEqual(['bumperDeviceChange']);
  // Muted as well as paused, so that nothing slips out on the output that the system would use
  // instead.
  expect(await videos()).toMatchObject([{ paused: true, muted: true }]);

  await play({ outputId, status: 'paused' });
  // No failure has the revision 7, so this recovery counts for nothing, and the song stays paused
  // and mute although the state says that it plays.
  await display.recoverOutput({ generation: 'one', revision: 7 });
  await play({ outputId });
  expect(await videos()).toMatchObject([{ paused: true, muted: true }]);

  // With the right revision the song tries the booth again. That is still gone, which is a new
  // failure with revision 2 and a message of its own.
  await display.recoverOutput({ generation: 'one', revision: 1 });
  await play({ outputId });
  await expect
    .poll(() => reports('output-error'), patiently)
    .toMatchObject([
      { revision: 1 },
      { revision: 2, message: 'The selected audio output is unavailable. Choose an output in Preferences.' },
    ]);

  // Without the booth in the state, and with revision 2 recovered, the song is heard in the room.
  await play({ status: 'paused' });
  await display.recoverOutput({ generation: 'one', revision: 2 });
  await play({});
  await expect.poll(loudness('room'), patiently).toBeGreaterThan(HEARD);
});

test('when no output is left, it is the output that needs attention, and the song goes on in the next one', async () => {
  await play({ position: 5 });
  await expect.poll(loudness('room'), patiently).toBeGreaterThan(HEARD);
  // The booth went in the test before, so this takes the last output.
  unplugRoom();
  await expect.poll(() => reports('output-error'), patiently).toMatchObject([{ revision: 1 }]);
  await expect.poll(changes, patiently).toBeGreaterThan(0);
  // Counted before the room is back, so that the next poll waits for a change that came with it. A
  // recovery sent earlier could find no output yet.
  const before = await changes();
  unplugRoom = sound.plugIn('room');
  await expect.poll(changes, patiently).toBeGreaterThan(before);
  await play({ position: 5, status: 'paused' });
  await display.recoverOutput({ generation: 'one', revision: 1 });
  // On a busy computer the browser tells as late as this that the old output failed.
  await display.page.$eval('video', (video) => video.dispatchEvent(new Event('error')));
  await play({ position: 5 });
  // All in one answer, so that the song is heard and free of errors at the same time. The late
  // error event from above must add neither an output error nor an error of the song.
  const outcome = async () => ({
    isHeard: (await sound.loudness('room')) > HEARD,
    outputErrors: await reports('output-error'),
    errors: await reports('error'),
    videos: await videos(),
  });
  await expect
    .poll(outcome, patiently)
    .toMatchObject({ isHeard: true, outputErrors: [{ revision: 1 }], errors: [], videos: [{ paused: false }] });
});

test('only the output that is heard counts: no microphone, and no other output while one is chosen', async () => {
  // Waits until the page lists the device, and again until it doesn't. Otherwise the browser might
  // see both changes as none, and the test would prove nothing. The functions are called without
  // their server, so they may not rely on this.
  const comeAndGo = async (...kinds: readonly ((name: string) => () => void)[]) => {
    for (const plugIn of kinds) {
      const unplug = plugIn('other');
      await expect.poll(() => idOf('other'), patiently).not.toBe('');
      unplug();
      await expect.poll(() => idOf('other'), patiently).toBe('');
    }
  };
  // The system's own output may be any of them.
  await play({});
  await expect.poll(loudness('room'), patiently).toBeGreaterThan(HEARD);
  await comeAndGo(sound.plugInMicrophone);
  await expect.poll(loudness('room'), patiently).toBeGreaterThan(HEARD);
  expect(await changes()).toBe(0);
  // With no output chosen, a new one may become the system's own, so the song stops and tells of
  // it. The same output does no harm later, while the stage is chosen.
  const unplugStage = sound.plugIn('stage');
  await expect.poll(() => reports('output-error'), patiently).toMatchObject([{ generation: 'one' }]);

  const outputId = await idOf('stage');
  // A new generation starts without recovering the first, whose failure belongs to the old song.
  // The count of one below shows that nothing was added to it.
  await play({ generation: 'two', outputId });
  await expect.poll(loudness('stage'), patiently).toBeGreaterThan(HEARD);
  await comeAndGo(sound.plugInMicrophone, sound.plugIn);
  await expect.poll(loudness('stage'), patiently).toBeGreaterThan(HEARD);
  expect(await reports('output-error')).toHaveLength(1);

  // Between two songs the show would no longer go on by itself.
  await display.show(displayState({ outputId }));
  await comeAndGo(sound.plugInMicrophone, sound.plugIn);
  await play({ generation: 'three', outputId });
  await expect.poll(loudness('stage'), patiently).toBeGreaterThan(HEARD);
  // The one change is the stage coming while no output was chosen. All that came and went since
  // was another device than the chosen one. When the stage itself goes, the count rises to 2.
  expect(await changes()).toBe(1);
  unplugStage();
  await expect.poll(() => reports('output-error'), patiently).toMatchObject([{}, { generation: 'three' }]);
  await expect.poll(changes, patiently).toBe(2);
});

test('the display isn’t ready before it knows the outputs: it would miss that one of them goes', async () => {
  const { page, told } = display;
  // Runs before the scripts of the page, but only from the next load on. That is why the page is
  // reloaded below.
  await page.evaluateOnNewDocument(() => {
    const { enumerateDevices } = MediaDevices.prototype;
    // A function of its own, not an arrow, since the browser's method needs the MediaDevices
    // object as this.
    MediaDevices.prototype.enumerateDevices = async function () {
      const devices = await enumerateDevices.call(this);
      // Noted in the same list as what the page sends, and only after the devices are known. So
      // the order in that list shows which came first.
      standIn.sent.push(['outputs known']);
      return devices;
    };
  });
  await page.reload();
  await expect.poll(async () => (await told()).slice(0, 2), patiently).toEqual([['outputs known'], ['ready']]);
});

test.each([
  ['a song', (outputId: string) => play({ outputId })],
  ['the music between songs', playMusic],
])('%s comes back to the chosen output when the system takes it along to a new one', async (_, start) => {
  await start(await idOf('room'));
  await expect.poll(loudness('room'), patiently).toBeGreaterThan(HEARD);
  // Must be in place before the headset comes, as the return to the output begins by itself soon
  // after that.
  const { isAway, comeBack } = await keepAway(display);
  plugInHeadset();
  await expect.poll(isAway, patiently).toBe(true);
  // While a sound is away it is mute, so it is heard neither in the room nor on the headset.
  await expect.poll(heardInRoom, patiently).toEqual([false, false]);
  await comeBack();
  await expect.poll(heardInRoom, patiently).toEqual([true, false]);
  // The headset was never the chosen output, so its coming isn't told as a change.
  expect(await changes()).toBe(0);
});

// The same path as above up to the point where the sound is away, but then the way back fails. A
// song tells of it by an output error, music by an event, so each row brings its own way to read
// the failures.
test.each([
  ['a song', (outputId: string) => play({ outputId }), () => reports('output-error')],
  [
    'the music between songs',
    playMusic,
    async () => (await display.told()).filter(([member]) => member === 'bumperEvent').map(([, event]) => event),
  ],
])('%s that can’t come back to its output is told of, and heard nowhere', async (_, start, failures) => {
  await start(await idOf('room'));
  await expect.poll(loudness('room'), patiently).toBeGreaterThan(HEARD);
  const { isAway, stayAway } = await keepAway(display);
  plugInHeadset();
  await expect.poll(isAway, patiently).toBe(true);
  // Being away is no failure yet. A report here would stop a sound that is about to come back.
  expect(await failures()).toEqual([]);
  await stayAway();
  // When the return fails and leaves the sound away, bringBack sends it an error event. That is
  // what the player hears of, and what leads to this report.
  await expect.poll(failures, patiently).toMatchObject([{ generation: 'one' }]);
  expect(await heardInRoom()).toEqual([false, false]);
});

// In the first case nothing more is done: returnToOutput tries again by itself after a start that
// took too long, with twice the time, so 2 seconds, then 4, then 8.
test.each([
  ['the song comes back to the chosen output', () => {}],
  [
    'the next song is heard on the chosen output',
    async (outputId: string) => {
      await display.page.evaluate(() => {
        // The browser's method needs its performance object, and the new one must not call itself.
        // A minute is far more than the 10 seconds for which mayTakeMovedStream counts a move, so
        // one noted before this no longer counts.
        const now = performance.now.bind(performance);
        performance.now = () => now() + 60_000;
      });
      await play({ outputId, generation: 'two' });
    },
  ],
])('%s when a file has hung for a while', async (_, goOn) => {
  const outputId = await playInRoom();
  await display.page.evaluate(() => {
    // Only audio elements get a play that never ends. The song is a video and keeps its own, while
    // the other sound that soundLikeElement starts hangs until its time is up.
    HTMLAudioElement.prototype.play = () => new Promise(() => {});
  });
  plugInHeadset();
  // The song can't leave its moved stream before the other sound has played. Until then the
  // headset has it.
  await expect.poll(heardInRoom, patiently).toEqual([false, true]);
  // The play from above only hid the one that audio elements inherit. Once it is deleted, that is
  // found again.
  await display.page.evaluate(() => Reflect.deleteProperty(HTMLAudioElement.prototype, 'play'));
  await goOn(outputId);
  await expect.poll(heardInRoom, patiently).toEqual([true, false]);
});

test('a song that takes long to come back to its output is heard where the host has sent it meanwhile', async () => {
  const unplugStage = sound.plugIn('stage');
  // The page must know the stage before the song begins. An output that came later would be one
  // more change in the middle of the test.
  await expect.poll(() => idOf('stage'), patiently).not.toBe('');
  await playInRoom();
  const { isAway, comeBack } = await keepAway(display);
  plugInHeadset();
  await expect.poll(isAway, patiently).toBe(true);
  // The choice falls into the time in which the song is away. The return must not put it back in
  // the room: only the stage may have it in the end.
  await play({ outputId: await idOf('stage') });
  await wait(3_000);
  await comeBack();
  await expect.poll(loudness('stage'), patiently).toBeGreaterThan(HEARD);
  expect(await heardInRoom()).toEqual([false, false]);
  expect(await reports('output-error')).toEqual([]);
  unplugStage();
});

// A failed return goes through noteMovedStream. So the next sound knows that it may be given the
// moved stream, and must see to its output itself.
test('the next applause is heard on its output, also if the last one couldn’t come back to it', async () => {
  const outputId = await idOf('room');
  const applaud = () =>
    display.page.evaluate((id) => standIn.listeners.onApplause?.({ id, volume: 1, outputId: id }), outputId);
  await applaud();
  await expect.poll(loudness('room'), patiently).toBeGreaterThan(HEARD);
  const { isAway, stayAway } = await keepAway(display);
  plugInHeadset();
  await expect.poll(isAway, patiently).toBe(true);
  await stayAway();
  await applaud();
  await expect.poll(heardInRoom, patiently).toEqual([true, false]);
});

test('music that the host silences while it comes back to its output stays silent', async () => {
  await playMusic(await idOf('room'));
  await expect.poll(loudness('room'), patiently).toBeGreaterThan(HEARD);
  const { isAway, comeBack } = await keepAway(display);
  plugInHeadset();
  await expect.poll(isAway, patiently).toBe(true);
  await display.silence('everything');
  await comeBack();
  // First the music has to be back, as it is silent while away in any case. Only then does the
  // silence show that coming back hasn't undone what the host wished.
  await expect.poll(isAway, patiently).toBe(false);
  expect(await heardInRoom()).toEqual([false, false]);
  // Shows that the music was only silenced and not ended, and that it came back to the room
  // meanwhile.
  await display.silence('nothing');
  await expect.poll(heardInRoom, patiently).toEqual([true, false]);
});

test('a song that is paused while the system takes its output along goes on where the host chose', async () => {
  const outputId = await playInRoom();
  await play({ outputId, status: 'paused' });
  plugInHeadset();
  // The song must go on only after the headset is there. Otherwise it would be playing when the
  // system moves it, which other tests cover.
  await expect.poll(() => idOf('headset'), patiently).not.toBe('');
  await play({ outputId });
  await expect.poll(heardInRoom, patiently).toEqual([true, false]);
});

test('a song that begins soon after the system took the last one along is heard where the host chose', async () => {
  const outputId = await playInRoom();
  await display.show(displayState({ outputId }));
  plugInHeadset();
  await expect.poll(() => idOf('headset'), patiently).not.toBe('');
  // Long enough for the system to move the stream, and well within the 10 seconds for which the
  // browser may hand that stream to the next song.
  await wait(1_000);
  await play({ outputId, generation: 'two' });
  await expect.poll(heardInRoom, patiently).toEqual([true, false]);
});

test('nothing on the screen moves while a song comes back to its output', async () => {
  await playInRoom();
  // The set stays in the page, and only its size is asked for at the end. The first look notes
  // where the header stands before anything happens.
  const places = await display.page.evaluateHandle(() => {
    const seen = new Set<number | undefined>();
    const look = () => seen.add(document.querySelector('header')?.getBoundingClientRect().top);
    look();
    // The return adds a frame to the body and takes it away again. After each such change the
    // header is looked at, so a shift that lasts only a moment is noted too.
    new MutationObserver(look).observe(document.body, { childList: true });
    return seen;
  });
  plugInHeadset();
  await expect.poll(() => idOf('headset'), patiently).not.toBe('');
  await expect.poll(heardInRoom, patiently).toEqual([true, false]);
  expect(await places.evaluate(({ size }) => size)).toBe(1);
});

test('a song begins on the output that was chosen last, also while its loaded video still goes to another one', async () => {
  const unplugStage = sound.plugIn('stage');
  await expect.poll(() => idOf('stage'), patiently).not.toBe('');
  // The same song for the early load and for its start, but with the room as output, while the
  // state below names the stage.
  const early = { src: 'qmr-media://play/a', outputId: await idOf('room'), isStarting: true };
  await display.loadEarly({ ...early, isStarting: false });
  // State 4 means that the browser has enough data to play through, so the start below finds a
  // loaded video.
  await display.page.waitForFunction(() => document.querySelector('video')?.readyState === 4);
  await display.page.evaluate(
    async (song, state) => {
      const outputs = await navigator.mediaDevices.enumerateDevices();
      // While a headset comes, a switch takes far longer than this answer.
      navigator.mediaDevices.enumerateDevices = async () => outputs;
      // Both come in the same turn of the page, so the state with the stage arrives before any
      // switch to the room can be done.
      standIn.listeners.onEarlySong?.(song);
      standIn.listeners.subscribe?.(state);
    },
    early,
    displayState({ playback: playing({ outputId: await idOf('stage') }) }),
  );
  await expect.poll(loudness('stage'), patiently).toBeGreaterThan(HEARD);
  expect(await sound.loudness('room')).toBe(0);
  expect(await reports('output-error')).toEqual([]);
  unplugStage();
});

test('the host can pause a song and go on while it comes back to its output', async () => {
  const outputId = await playInRoom();
  const states = (['paused', 'playing'] as const).map((status) =>
    displayState({ playback: playing({ outputId, status }) }),
  );
  await display.page.evaluate((pressed) => {
    // Leaving for the system's own output, whose id is empty, is the first half of a return. Pause
    // and play are pressed at just that moment, with the switch already begun.
    const { setSinkId } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.setSinkId = function (id) {
      const isSwitched = setSinkId.call(this, id);
      // The splice empties the list, so the two states are sent at the first leaving only and not
      // with each later one.
      if (id === '') for (const state of pressed.splice(0)) standIn.listeners.subscribe?.(state);
      return isSwitched;
    };
  }, states);
  plugInHeadset();
  await expect.poll(heardInRoom, patiently).toEqual([true, false]);
  // Looked at again after a while, as a switch that was overtaken could still take the song away
  // late.
  await wait(2_000);
  await expect.poll(heardInRoom, patiently).toEqual([true, false]);
  expect(await reports('output-error')).toEqual([]);
});

test('a song that was left at its very end ends there, also when it is resumed again', async () => {
  // The file has only one second, so a position of 60 leads to its end.
  const song = { src: 'qmr-media://play/short', position: 60 };
  await play(song);
  await expect.poll(() => reports('ended'), patiently).toHaveLength(1);
  await play({ ...song, status: 'paused' });
  await play(song);
  await expect.poll(() => reports('ended'), patiently).toHaveLength(2);
  const positions = (await display.events()).flatMap((event) => ('position' in event ? [event.position] : []));
  // Positions of 0 are left out. The others must lie near the end, so the song hasn't been played
  // through from its beginning on the way.
  expect(Math.min(...positions.filter((position) => position > 0))).toBeGreaterThan(0.9);

  // The same empty state twice: the song is told of as silenced once only, and its video is gone.
  await display.show(displayState({}));
  await display.show(displayState({}));
  expect(await reports('silenced')).toEqual([{ type: 'silenced', generation: 'one' }]);
  expect(await videos()).toEqual([]);
});

test('a song that has ended plays on from where the host takes it, as long as the show has it playing', async () => {
  await play({ src: 'qmr-media://play/short' });
  await expect.poll(() => reports('ended'), patiently).toHaveLength(1);
  // No new state is shown. The song still counts as playing, so a seek to 0 is enough to make it
  // play and end a second time.
  await display.seek({ id: 'back', generation: 'one', position: 0 });
  await expect.poll(() => reports('ended'), patiently).toHaveLength(2);
});

test('a song that cannot be played is reported once, and tried anew where it was left, in the tempo chosen since', async () => {
  const song = playing({ src: 'qmr-media://play/lost', position: 15 });
  const adjustment = { generation: 'one', revision: 1, tempo: 90 };
  await play(song);
  await expect.poll(() => reports('error'), patiently).toHaveLength(1);
  // The tempo comes while the song is paused and has no working video. It must be kept for the
  // next try and not be told of as unavailable.
  await display.show(displayState({ playback: { ...song, status: 'paused' }, adjustment }));
  expect(await reports('tempoUnavailable')).toEqual([]);
  // Now the file exists, and from here on it stays. A later test that needs a missing one has to
  // use another name.
  copyFileSync(join(folder, 'a.mp4'), join(folder, 'lost.mp4'));
  await display.show(displayState({ playback: song, adjustment }));
  expect(await reports('tempoApplied')).toEqual([{ type: 'tempoApplied', ...adjustment }]);
  expect(await display.page.$eval('video', ({ playbackRate }) => playbackRate)).toBe(0.9);
  // More than 15, so the new try went on from where the song was left. A tempo of 90 percent is
  // the rate 0.9 above.
  await expect.poll(async () => (await videos())[0]?.currentTime, patiently).toBeGreaterThan(15);
  expect(await reports('error')).toEqual([
    { type: 'error', generation: 'one', code: 'MEDIA_ERR_SRC_NOT_SUPPORTED', position: 15 },
  ]);
});

test('only the newest wish counts, however fast they come', async () => {
  // Four generations with three states each make twelve, sent in one call. The first generation
  // comes back in between, so an old one can't simply be ignored. The last state is the third
  // generation playing.
  const states = ['one', 'two', 'one', 'three'].flatMap((generation) =>
    (['playing', 'paused', 'playing'] as const).map((status) =>
      displayState({ playback: playing({ generation, status }) }),
    ),
  );
  await display.page.evaluate((all) => {
    for (const state of all) standIn.listeners.subscribe?.(state);
  }, states);
  await expect.poll(videos, patiently).toMatchObject([{ paused: false, muted: false }]);
  await play({ generation: 'three', status: 'paused' });
  expect(await videos()).toMatchObject([{ paused: true, muted: true }]);
  expect(await reports('error')).toEqual([]);
});

test('a song that is loaded early is neither seen nor heard before it starts, and then plays from its beginning', async () => {
  const beginnings: string[] = [];
  display.page.on('request', (request) => {
    // A request from the first byte on means that the file is loaded from its beginning. Only one
    // of them may be seen in the end: the video that was loaded early is the one that plays.
    if (request.headers().range === 'bytes=0-') beginnings.push(request.url());
  });
  await display.show(displayState({}));
  const empty = await display.page.screenshot({ encoding: 'base64' });
  const song = { src: 'qmr-media://play/a', outputId: '' };
  await display.loadEarly({ ...song, isStarting: false });
  await display.page.waitForFunction(() => document.querySelector('video')?.readyState === 4);
  // With isStarting the video already runs, but unseen and mute. That it isn't paused is awaited
  // first, or the picture and the loudness below would say nothing.
  await display.loadEarly({ ...song, isStarting: true });
  await display.page.waitForFunction(() => document.querySelector('video')?.paused === false);
  // Layers may round a colour differently.
  expect(await differenceBetween(empty, await display.page.screenshot({ encoding: 'base64' }))).toBeLessThanOrEqual(1);
  expect(await sound.loudness('room')).toBe(0);

  await display.show(
    displayState({ playback: playing({}), adjustment: { generation: 'one', revision: 1, tempo: 90 } }),
  );
  // The early song is taken back after the state has made it the one that plays. That must not
  // stop it.
  await display.loadEarly(null);
  await expect.poll(loudness('room'), patiently).toBeGreaterThan(HEARD);
  expect(beginnings).toHaveLength(1);
  // The video ran before its start, yet the first position told is 0, so nothing of the song is
  // missed.
  expect((await reports('timeline'))[0]).toMatchObject({ generation: 'one', position: 0 });
  expect(await display.page.$eval('video', ({ playbackRate }) => playbackRate)).toBe(0.9);
});

test('a song that the host window silences goes on when the main process refuses to stop it', async () => {
  await play({});
  await display.silence('song');
  await expect.poll(videos, patiently).toMatchObject([{ paused: true, muted: true }]);
  // No state comes between the two, so the display itself must remember that the song was playing.
  await display.silence('nothing');
  await expect.poll(videos, patiently).toMatchObject([{ paused: false, muted: false }]);
});

test('the player goes where the host wants it, and nowhere for a song that is over', async () => {
  await play({});
  await expect.poll(() => reports('timeline'), patiently).not.toHaveLength(0);
  // A seek for another generation isn't answered at all, which is why only two results are
  // expected. The one to 31 is beyond the end and is refused.
  await display.seek({ id: 'old', generation: 'zero', position: 10 });
  await display.seek({ id: 'beyond', generation: 'one', position: 31 });
  await display.seek({ id: 'middle', generation: 'one', position: 20 });
  await expect
    .poll(() => reports('seek-result'), patiently)
    .toMatchObject([
      { id: 'beyond', ok: false },
      { id: 'middle', ok: true },
    ]);
  expect((await videos())[0]?.currentTime).toBeGreaterThanOrEqual(20);

  // The seek and the end of the song come in one turn, so the seek can't be done any more. Still
  // it needs an answer, or whoever asked would wait for it.
  await display.page.evaluate((nothing) => {
    standIn.listeners.onSeek?.({ id: 'taken away', generation: 'one', position: 5 });
    standIn.listeners.subscribe?.(nothing);
  }, displayState({}));
  await expect.poll(async () => (await reports('seek-result')).at(-1)).toMatchObject({ id: 'taken away', ok: false });
});

const LOGO = `data:image/svg+xml,${encodeURIComponent('<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 3"/>')}`;
/**
 * Taken as markup, this would be an image, and its letters would be missing from the text of the
 * footer. The test below finds them there only if they are written as text.
 */
const HOSTILE = '<img src=x onerror=alert(1)>';
/**
 * Two wide names without a place to break, one in Japanese, and one that is written from right to
 * left.
 */
const next = [`${'W'.repeat(100)} & ${'M'.repeat(100)}`, 'さくら', 'عبد الرحمن بن عبد العزيز'];
const branding = {
  ...DEFAULT_SETTINGS,
  melvaneName: 'The Upper Marsh Working People’s Social, Allotment and Brass Band Club, founded 1887, in its new hall',
  bannerEnabled: true,
  bannerText: HOSTILE,
};
const singer = `${HOSTILE} ${'Maximiliana '.repeat(6)}& ${'Konstantina '.repeat(8)}`;
const title = 'The Night Bus Knows My Name '.repeat(15);

test.for([
  { width: 1920, height: 1080 },
  { width: 1280, height: 720 },
  { width: 1024, height: 768 },
])('long and hostile names fit as they are written: $width × $height', async (viewport) => {
  const { page } = display;
  await page.setViewport(viewport);
  for (const playback of [null, playing({ singer, title })]) {
    for (const displayLogoPosition of ['classic', 'bottom-left'] as const) {
      const look = { ...branding, displayLogoPosition };
      await display.show(displayState({ playback, next, logo: LOGO, branding: look }));
      const { boxes, smallest, written } = await page.evaluate(async () => {
        // Before the fonts are there, other letters are measured, and the boxes would change
        // afterwards.
        await document.fonts.ready;
        const shown = [...document.querySelectorAll<HTMLElement>('.venue, main p, .logo, footer .plate, .banner')]
          .map((element) => ({ element, box: element.getBoundingClientRect() }))
          .filter(({ box }) => box.height > 0);
        const lines = [...document.querySelectorAll('footer p')].filter(({ clientHeight }) => clientHeight > 0);
        return {
          boxes: shown.map(({ element, box: { left, right, top, bottom } }) => ({
            name: element.className || element.textContent,
            ...{ left, right, top, bottom },
          })),
          smallest: Math.min(...lines.map((line) => Number.parseFloat(getComputedStyle(line).fontSize))),
          written: document.querySelector('footer')?.textContent,
        };
      });
      // Each pair is compared once. Half a pixel is allowed for rounding: a box that ends at 100.4
      // doesn't cover one that begins at 100, as 100 isn't less than 99.9.
      const clashes = boxes.flatMap((one, index) => [
        ...(one.left < 0 || one.top < 0 || one.right > viewport.width + 0.5 || one.bottom > viewport.height + 0.5
          ? [`${one.name} leaves the screen`]
          : []),
        ...boxes
          .slice(index + 1)
          .filter(
            (other) =>
              one.left < other.right - 0.5 &&
              other.left < one.right - 0.5 &&
              one.top < other.bottom - 0.5 &&
              other.top < one.bottom - 0.5,
          )
          .map((other) => `${one.name} covers ${other.name}`),
      ]);
      expect(clashes).toEqual([]);
      // Letters have at least 2.5 percent of the width: 48 pixels at 1920, 32 at 1280 and 25.6 at
      // 1024.
      expect(smallest).toBeGreaterThanOrEqual(viewport.width * 0.025 - 0.01);
      expect(written).toContain(playback ? HOSTILE : 'Coming up: ');
    }
  }
});

test.for([
  { shape: 'square', width: 1, height: 1 },
  { shape: 'tall', width: 1, height: 12 },
  { shape: 'wide', width: 12, height: 1 },
])('the plate of a $shape logo is no larger than the logo, which is as large as it was chosen', async (logo) => {
  const { page } = display;
  const shape = logo.width / logo.height;
  // Its own size doesn't count.
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${logo.width * 9}" height="${logo.height * 9}"/>`;
  // The limits of the whole plate in pixels: 336 × 194.4 for the classic place, 960 × 583.2 for
  // the other two.
  for (const [displayLogoPosition, widest, tallest] of [
    ['classic', 0.175 * 1920, 0.18 * 1080],
    ['top-right', 0.5 * 1920, 0.54 * 1080],
    ['bottom-left', 0.5 * 1920, 0.54 * 1080],
  ] as const) {
    const look = { ...DEFAULT_SETTINGS, displayLogoPosition, displayLogoSize: 50 };
    const address = `data:image/svg+xml,${encodeURIComponent(picture)}`;
    await display.show(
      displayState({ playback: playing({}), logo: address, branding: look, roomQrUrl: 'https://rooms.example/marsh' }),
    );
    const spare = () =>
      page.$$eval(
        '.logo',
        (logos, limits) => {
          // The page has several logos, of which one is shown at a time. Null makes the poll try
          // again.
          const shown = logos.find(({ clientHeight }) => clientHeight > 0);
          if (!shown) return null;
          const { width, height } = shown.getBoundingClientRect();
          const edge = 2 * Number.parseFloat(getComputedStyle(shown).paddingLeft);
          // Take a shape of 12 and a plate of 336 × 50 with 24 pixels of padding in all: 312 − 26
          // × 12 is 0, so nothing is left beside the logo. The smaller of 336 − 336 and 194.4 − 50
          // is 0 too, so the plate reaches the limit that binds it.
          return {
            besideLogo: Math.abs(Math.round(width - edge - (height - edge) * limits.shape)),
            withinLimits: Math.abs(Math.round(Math.min(limits.widest - width, limits.tallest - height))),
          };
        },
        { shape, widest, tallest },
      );
    await expect.poll(spare).toEqual({ besideLogo: 0, withinLimits: 0 });
  }
});

test('a logo larger than any screen is made smaller before it is drawn', async () => {
  // 8000 pixels wide and 10 high, with four bytes for each pixel.
  const huge = `data:image/png;base64,${encodePng(8000, new Uint8Array(8000 * 4 * 10)).toString('base64')}`;
  await display.show(displayState({ logo: huge }));
  const sizes = () =>
    display.page.$$eval('.logo', (logos) => logos.map((logo) => (logo as HTMLImageElement).naturalWidth));
  await expect.poll(sizes, patiently).toEqual([3840, 3840, 3840]);
});

test('between songs the full queue has the whole screen, whatever else the host has chosen', async () => {
  const { queue } = queueDisplayState({ upcoming: [turnOf(['Mo'], 'Kettle Song', 'queued')] }, {});
  // The video and the applause are left out. Of the other parts in the body, only those with a
  // height count.
  const shown = () =>
    display.page.evaluate(() =>
      [...document.body.children]
        .filter((part) => part.clientHeight > 0 && !part.matches('.video, .applause'))
        .map((part) => [part.className, part.clientWidth, part.clientHeight]),
    );
  // Eight looks in all, with and without a room code, coming singers, and the logo in either
  // place. In each the queue must be the one part shown, and must go as soon as a song is there.
  for (const roomQrUrl of [null, 'https://rooms.example/marsh']) {
    for (const coming of [[], next]) {
      for (const displayLogoPosition of ['classic', 'bottom-left'] as const) {
        const look = { ...branding, displayLogoPosition };
        const state = displayState({ queue, next: coming, roomQrUrl, logo: LOGO, branding: look });
        await display.show(state);
        expect(await shown()).toEqual([[expect.stringContaining('queue'), 1920, 1080]]);
        await display.show({ ...state, queue: null, playback: playing({ status: 'paused' }) });
        expect((await shown()).flat()).not.toContainEqual(expect.stringContaining('queue'));
      }
    }
  }
});

test('who sings stands in the middle of the plate when nobody is named after him', async () => {
  await display.show(displayState({ playback: playing({ singer: 'Mo', title: 'Fog' }), next: [] }));
  // The space to the left and to the right of the caption. If either element is missing both are
  // 0, and the first expectation fails instead of finding them equal.
  const [left = 0, right = 0] = await display.page.evaluate(() => {
    const [plate, caption] = ['footer .plate', '.caption'].map((one) =>
      document.querySelector(one)?.getBoundingClientRect(),
    );
    return plate && caption ? [caption.left - plate.left, plate.right - caption.right] : [];
  });
  expect(left).toBeGreaterThan(0);
  expect(left).toBeCloseTo(right, 0);
});

test('between songs the next singer stands in the middle of the picture', async () => {
  await display.show(displayState({ next: ['Mo'] }));
  // The values of a rectangle are getters, which would be lost on the way out of the page. As JSON
  // they arrive.
  const { left, right } = await display.page.$eval('.next', (names) => names.getBoundingClientRect().toJSON());
  expect(left).toBeGreaterThan(0);
  expect(left).toBeCloseTo(1920 - right, 0);
});

test('the words of a song keep their room, who sings is never cut, and between songs the next singer is the largest', async () => {
  const { page } = display;
  const duet = 'Maximiliana Featheringstone-Okonkwo & Ines Vaara-Lindqvist';
  const looks = () =>
    page.evaluate(async () => {
      await document.fonts.ready;
      const size = (selector: string) => {
        const found = document.querySelector(selector);
        return found ? Number.parseFloat(getComputedStyle(found).fontSize) : 0;
      };
      const plate = document.querySelector('footer .plate')?.getBoundingClientRect();
      const video = document.querySelector('.video')?.getBoundingClientRect();
      const singers = document.querySelector('.caption b')?.getBoundingClientRect();
      const name = document.querySelector('header p')?.getBoundingClientRect();
      // Shares of the picture, not pixels: where the plate begins, measured against the lower edge
      // of the video, and where the name in the header ends within its height.
      return {
        top: (plate?.top ?? 0) / (video?.bottom ?? 0),
        nameEnds: ((name?.bottom ?? 0) - (video?.top ?? 0)) / (video?.height ?? 0),
        singersFit: !!plate && !!singers && singers.left >= plate.left && singers.right <= plate.right,
        nextSinger: size('.next b'),
        venue: size('h1'),
      };
    });
  // How far down the plate must begin at least. With a video that ends at 1080, 0.91 is 982.8
  // pixels and 0.895 is 966.6, so the longest caption may take about 16 pixels more.
  for (const [singer, lowest] of [
    ['Mo', 0.91],
    ['Ottoline Marsh & Dae-ho Lim', 0.91],
    [duet, 0.91],
    [`${duet}, ${duet}`, 0.895],
  ] as const) {
    for (const look of [DEFAULT_SETTINGS, branding]) {
      await display.show(
        displayState({ playback: playing({ singer, title }), next: [duet, 'Mo', 'さくら'], branding: look }),
      );
      const { top, singersFit } = await looks();
      // The singer stands on both sides only so that a failure says whose name it was.
      expect([singer, top > lowest, singersFit]).toEqual([singer, true, true]);
    }
  }
  for (const bannerPosition of ['top', 'bottom'] as const) {
    const look = { ...DEFAULT_SETTINGS, bannerEnabled: true, bannerText: 'Last orders', bannerPosition };
    await display.show(displayState({ playback: playing({}), branding: look }));
    expect((await looks()).nameEnds).toBeLessThan(0.1);
  }
  for (const singer of ['Mo', duet]) {
    await display.show(displayState({ next: [singer, 'さくら'], logo: LOGO }));
    const { nextSinger, venue } = await looks();
    expect(nextSinger).toBeGreaterThan(1.3 * venue);
  }
});

test('hundreds of accents on a letter stay out of the song', async () => {
  const { page } = display;
  // Leaves out the lowest 100 of 1080 pixels, where the caption has its place. What the accents
  // paint above that would show in the picture.
  const clip = { x: 0, y: 0, width: 1920, height: 980 };
  const pictureWith = async (singer: string) => {
    // There is no such file, so no moving picture can make the two screenshots differ.
    const playback = playing({ singer, title: singer, src: 'qmr-media://play/nothing' });
    await display.show(displayState({ playback, next: [singer, singer] }));
    await page.evaluate(() => document.fonts.ready.then(() => {}));
    return page.screenshot({ clip, encoding: 'base64' });
  };
  // Compared before expect sees them, so that a failure doesn't print two whole pictures as text.
  expect((await pictureWith(`Z${'\u0301'.repeat(99)}`)) === (await pictureWith('Z'))).toBe(true);
});

test('the look that the host chose goes with the last state before the application ends', async () => {
  const look = () =>
    display.page.evaluate(() => ({
      font: getComputedStyle(document.body).fontFamily.split(',')[0],
      venue: document.querySelector('h1')?.textContent,
      pictures: [...document.querySelectorAll('.logo, .banner')].filter((element) => element.clientHeight > 0).length,
    }));
  await display.show(displayState({ fontFamily: 'serif', logo: LOGO, branding }));
  expect(await look()).toEqual({ font: 'Georgia', venue: branding.melvaneName, pictures: 2 });
  const { playback, next, logo, shortcuts } = displayState({});
  // Written out by hand, as it must have neither a branding nor a font. What the earlier state set
  // has to go back to the defaults, and not just stay.
  await display.show({
    playback,
    adjustment: null,
    queue: null,
    next,
    logo,
    shortcuts,
    outputId: '',
    bumperVolume: 0,
    applauseVolume: 0,
  });
  expect(await look()).toEqual({ font: '"Nunito Sans Variable"', venue: 'Tarnwick Karaoke', pictures: 0 });
});

test('a banner goes when its time is over, and stands still for who wants no motion', async () => {
  const { page } = display;
  const isHidden = () => page.$eval('.banner', (banner) => banner instanceof HTMLElement && banner.hidden);
  const announce = (bannerExpiresAt: string) =>
    display.show(displayState({ branding: { ...branding, bannerExpiresAt } }));
  const announceFor = (seconds: number) => announce(new Date(Date.now() + 1000 * seconds).toISOString());
  // This is no date at all, and a banner with such an end isn't shown.
  await announce('soon');
  expect(await isHidden()).toBe(true);
  await announceFor(60);
  expect(await isHidden()).toBe(false);
  const motions = () => page.evaluate(() => document.getAnimations().length);
  expect(await motions()).toBe(1);
  // No new state is shown after this. The motion must stop by the wish of the system alone, while
  // the banner itself stays.
  await page.emulateMediaFeatures([{ name: 'prefers-reduced-motion', value: 'reduce' }]);
  expect(await motions()).toBe(0);
  // The display gets no further state, so it has to watch the time itself and hide the banner
  // after a second.
  await announceFor(1);
  await expect.poll(isHidden, patiently).toBe(true);
});

test('keys of the application and of the player reach the main process', async () => {
  const { keyboard } = display.page;
  await keyboard.press('Space');
  await keyboard.press('KeyF');
  // Neither this key nor the Q below belongs to a shortcut here, so of four keys only two are
  // told.
  await keyboard.press('Delete');
  await keyboard.press('KeyQ');
  const shortcuts = (await display.told()).filter(([member]) => member === 'shortcut');
  expect(shortcuts).toEqual([
    ['shortcut', 'playPause'],
    ['shortcut', 'toggleFullscreen'],
  ]);
});
