/*
 * Drives the bumper music service of a trial application against a fake singer display window. The
 * commands that reach the page are collected in `sent`, and the tests compare their order through
 * `actions`. While `answers` is true, each command is confirmed in a later turn of the event loop;
 * a test that sets it to false keeps the page silent and answers by hand. Each test begins with
 * one playable track, the display attached and the output available, but nothing started.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { displayBridge } from '../../bridges/display-bridge.ts';
import type { BumperCommand } from '../../bridges/display-sounds.ts';
import type { AppWindow, Desktop } from '../../platform/platform.ts';
import type { SingerDisplay } from '../displays/singer-display.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import type { BumperMusic } from './bumper-music.ts';

let trial: RunningTrial;
let music: BumperMusic;
let sent: BumperCommand[] = [];
/** The page answers by itself. */
let answers = true;

beforeEach(async () => {
  trial = runningTrial();
  sent = [];
  answers = true;
  const { parts, running } = trial;
  const window: Partial<AppWindow> = {
    send(channel, command) {
      if (channel !== displayBridge.onBumperCommand.channel) return;
      sent.push(command as BumperCommand);
      // `answers` is read when the command is sent: setting it to true later doesn't answer a
      // command that already waits, so such a test also calls `confirmLast`.
      if (answers) setImmediate(confirmLast);
    },
  };
  const display: Partial<SingerDisplay> = { window: window as AppWindow, ready: true, ensureReady: async () => {} };
  parts.display = display as SingerDisplay;
  parts.desktop = { serveMedia() {} } as Partial<Desktop> as Desktop;
  Object.assign(running.application, { facts: { resourcesFolder: running.profileFolder } });
  const tracks = [{ id: 'waltz', name: 'Waltz', path: '/waltz.mp3' }];
  // Has to be written before `open`, which reads the host's list. The settings below name the same
  // id, as automatic music only starts when its track is among the playable ones.
  writeFileSync(join(running.profileFolder, 'bumper-tracks.json'), JSON.stringify(tracks));
  running.writeSettings({ ...running.settings, autoBumperTrackId: 'waltz', hostSetupPending: false });
  music = trial.services.bumperMusic;
  music.open();
  // Attaches the output, which refuses every start until then; automatic music needs the available
  // output of the next line too.
  music.displayReady();
  await music.setOutputAvailable(true);
});
afterEach(() => trial.close());

/**
 * Looks up the newest command when it runs, not when it was scheduled.
 */
const confirmLast = () => music.hearAnswer({ id: sent.at(-1)?.id, ok: true });
const actions = () => sent.map(({ action }) => action);

test('music waits until the song is silent, and a Play meanwhile makes it give way at once', async () => {
  answers = false;
  music.songEnded('song');
  // Only the generation that `songEnded` armed may start music, so the silence of another song
  // changes nothing.
  music.songSilenced('an older one');
  expect(actions()).toEqual([]);
  music.songSilenced('song');
  await vi.waitFor(() => expect(actions()).toEqual(['start']));
  expect(music.starting).toBe(true);

  // The start is still unanswered here. Cancelling makes it unwanted, so `starting` turns false at
  // once and the song needn't wait for the page.
  music.cancelAutomatic();
  expect(music.starting).toBe(false);
  const silent = music.karaokeStarting();
  await vi.waitFor(() => expect(actions()).toEqual(['start', 'stop']));
  // Confirms the stop, the newest command. The start never gets an answer of its own.
  confirmLast();
  await silent;
  expect(music.info).toMatchObject({ status: { status: 'stopped' }, error: '' });
});

test('without a pause between songs music plays only while no song is ready, and gives way to the one that comes', async () => {
  const { services, running } = trial;
  let waits = false;
  // Shadows `waits` alone; everything else still comes from the real service through the
  // prototype.
  services.showAutomation = Object.create(services.showAutomation, { waits: { get: () => waits } });
  running.installShowState({ ...running.state, stagedRequestId: 'r1' });
  music.songEnded('one');
  music.songSilenced('one');
  music.bridgeWait();
  expect([music.starting, actions()]).toEqual([false, []]);
  waits = true;
  answers = false;
  music.bridgeWait();
  await vi.waitFor(() => expect(actions()).toEqual(['start']));
  // Nothing is cancelled here: `starting` asks again whether the music is still wanted, and the
  // getter now says no. Once the page confirms the start, the music is stopped because of the same
  // question.
  waits = false;
  expect(music.starting).toBe(false);
  answers = true;
  confirmLast();
  await vi.waitFor(() => expect(actions()).toEqual(['start', 'stop']));
});

test('music that a song has cancelled while it began plays after all when the song is refused', async () => {
  answers = false;
  music.bridgeWait();
  await vi.waitFor(() => expect(actions()).toEqual(['start']));
  music.cancelAutomatic();
  // The first start hasn't ended, so this call is only remembered and carried out when it ends. It
  // must follow `cancelAutomatic`, which would forget it.
  music.bridgeWait();
  answers = true;
  confirmLast();
  await vi.waitFor(() => expect(actions()).toEqual(['start', 'stop', 'start']));
});

test('music that has just made way for a song plays again when the song is broken off before all is silent', async () => {
  music.bridgeWait();
  await vi.waitFor(() => expect(music.playing).not.toBeNull());
  answers = false;
  music.karaokeStarting().catch(expect.unreachable);
  await vi.waitFor(() => expect(actions()).toEqual(['start', 'stop']));
  // The stop for the song is still unconfirmed. The new start has to wait for that answer, which
  // is why the order ends in stop, start.
  music.karaokeEnded();
  music.bridgeWait();
  answers = true;
  confirmLast();
  await vi.waitFor(() => expect(actions()).toEqual(['start', 'stop', 'start']));
});

// Each row lifts the switch-off that `stop` has set, by another way: the end of a song, the host's
// own choice of a track, or `switchOn`.
test.each<[string, () => unknown]>([
  ['a song has ended', () => void [music.songEnded('song'), music.songSilenced('song')]],
  ['he starts it', () => music.play('waltz')],
  ['he wants the show to go on', () => void [music.switchOn(), music.bridgeWait()]],
])('music that the host has stopped stays off when songs are refused, until %s', async (_, happens) => {
  music.bridgeWait();
  await vi.waitFor(() => expect(music.playing).not.toBeNull());
  music.cancelAutomatic();
  await music.stop();
  music.bridgeWait();
  // Gives a wrongly begun start the time to reach the page before the list is compared.
  await new Promise(setImmediate);
  expect(actions()).toEqual(['start', 'stop']);
  await happens();
  await vi.waitFor(() => expect(music.playing).not.toBeNull());
  // Making way for a song doesn't switch the music off as the host's stop does, so the next
  // `bridgeWait` brings it back.
  await music.karaokeStarting();
  music.karaokeEnded();
  music.bridgeWait();
  await vi.waitFor(() => expect(actions()).toEqual(['start', 'stop', 'start', 'stop', 'start']));
});

test('a display that never says that the song is silent leaves the room without music, and the host is told', () => {
  vi.useFakeTimers();
  try {
    music.songEnded('song');
    vi.advanceTimersByTime(5_000);
    // The right song, but too late: the wait for its silence is over after these five seconds.
    music.songSilenced('song');
  } finally {
    vi.useRealTimers();
  }
  expect(actions()).toEqual([]);
  expect(music.info.error).toBe('Automatic bumper did not start because the singer display did not confirm silence.');
});

test.each<[string, () => unknown, readonly string[]]>([
  ['plays after all', () => {}, ['start', 'stop', 'start']],
  ['stays off when the host stops it', () => [music.cancelAutomatic(), music.stop()], ['start', 'stop']],
])('music that begins while the singer display stands still %s', async (_, happens, expected) => {
  // `setImmediate` stays real, because the turns below and the page's answers depend on it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  try {
    answers = false;
    music.bridgeWait();
    // The output waits 5,000 ms for an answer. Then the start has failed, and a stop is sent to
    // make sure of the silence.
    await vi.advanceTimersByTimeAsync(5_000);
    expect(actions()).toEqual(['start', 'stop']);
    happens();
    answers = true;
    confirmLast();
    // Waiting for the expected list would end at once in the second case, where it is already
    // complete; ten turns leave room for an unwanted start to show.
    for (let turn = 0; turn < 10; turn += 1) await new Promise(setImmediate);
  } finally {
    vi.useRealTimers();
  }
  expect(actions()).toEqual(expected);
  expect(music.playing !== null).toBe(expected.at(-1) === 'start');
});

test('music that the singer display refuses is tried twice, and the host is told once', async () => {
  answers = false;
  music.bridgeWait();
  for (const action of ['start', 'stop', 'start', 'stop']) {
    await vi.waitFor(() => expect(actions().at(-1)).toBe(action));
    // Starts are refused and stops confirmed. The confirmed silence is what allows the second try;
    // when that fails too, the error reaches the host.
    music.hearAnswer({ id: sent.at(-1)?.id, ok: action === 'stop', error: 'No sound.' });
  }
  await vi.waitFor(() => expect(music.info.error).toBe('No sound.'));
  await new Promise(setImmediate);
  expect(actions()).toEqual(['start', 'stop', 'start', 'stop']);
});

test('music greets the room once, as soon as the first steps are done', async () => {
  const { running } = trial;
  running.writeSettings({ ...running.settings, hostSetupPending: true });
  // Returns before the one greeting is used up, since the setup is still pending. The second call
  // uses it, and the third finds it spent.
  await music.startAtLaunch();
  expect(actions()).toEqual([]);
  running.writeSettings({ ...running.settings, hostSetupPending: false });
  await music.startAtLaunch();
  await music.stop();
  await music.startAtLaunch();
  expect(actions()).toEqual(['start', 'stop']);
});
