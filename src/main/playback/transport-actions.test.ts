/*
 * Tries the transport controls on real playback parts, with start, timeline and automation built
 * around one song trial. The setup puts these services where the actions look them up at each use,
 * so a test can swap one of them in the middle. Show commands and Stop change the state while a
 * press is still waiting, and the tests compare its answer with the playback status. Drives and
 * displays that hang are promises that the test holds in its own hands.
 */
import { copyFileSync, utimesSync } from 'node:fs';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { asksForPlay } from '../../bridges/preparation.ts';
import type { HostActionResult } from '../../bridges/show.ts';
import type { CheckSongFile } from '../media/check-song-file.ts';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
import type { ExecuteHostCommand } from '../show/execute-host-command.ts';
import { playbackAnswers } from './playback-channels.ts';
import { createPlaybackParts } from './playback-parts.ts';
import { createPlaybackStart } from './playback-start.ts';
import { createPlaybackTimeline } from './playback-timeline.ts';
import { createShowAutomation } from './show-automation.ts';
import { type SongTrial, songTrial } from './song.fixture.ts';
import { createTransportActions, type TransportActions } from './transport-actions.ts';

let trial: SongTrial;
let execute: ExecuteHostCommand;
let actions: TransportActions;
let checkFile: CheckSongFile;

beforeEach(() => {
  trial = songTrial();
  const { running, services } = trial;
  // Set anew each time, because some tests replace it with a drive that hangs.
  checkFile = fingerprintMedia;
  // The arrow looks up checkFile at each call. Passing the function itself would bind the one from
  // the setup, and later replacements would have no effect.
  const parts = createPlaybackParts(running, services.underWay, (...given) => checkFile(...given));
  services.showAutomation = createShowAutomation(running, services, parts);
  services.playbackStart = createPlaybackStart(running, services, parts);
  services.playbackTimeline = createPlaybackTimeline(running, services, parts.song);
  execute = services.executeHostCommand;
  actions = createTransportActions(running, services, parts);
  services.transportActions = actions;
});
afterEach(() => trial.close());

/**
 * With null the press means the opposite of the status at that moment: pause while a song plays,
 * play otherwise.
 */
const press = () => actions.playPause(() => true, null);
const status = () => trial.running.state.playback?.status;

test('play, pause, and play again; a press while the last one still runs is the same press', async () => {
  const presses = [press(), press(), press()];
  expect(await Promise.all(presses)).toEqual(Array(3).fill({ ok: true }));
  expect(status()).toBe('playing');
  await press();
  expect(status()).toBe('paused');
  await press();
  expect(status()).toBe('playing');
});

test('Play pauses no song that has begun while the host reached for it', async () => {
  await press();
  // The button still read Play, but the song already runs: the answer is ok and nothing is
  // toggled.
  expect(await actions.playPause(() => true, true)).toEqual({ ok: true });
  expect(status()).toBe('playing');
});

test('Pause starts no song, whatever another host has done since the button was read', async () => {
  const pause = () => actions.playPause(() => true, false);
  // No song before and none now counts as unchanged, so Pause has nothing to do and answers ok.
  expect(await pause()).toEqual({ ok: true });
  expect(status()).toBeUndefined();
  await press();
  await pause();
  // The second Pause finds the same song already paused and must not resume it.
  expect(await pause()).toEqual({ ok: true });
  expect(status()).toBe('paused');
});

/** Another song is next, after a second. */
const endSongBeforePause = async () => {
  const { running } = trial;
  // The shortest whole pause, since these tests wait for it in real time.
  running.writeSettings({ ...running.settings, pauseIntervalSeconds: 1 });
  trial.perform({ type: 'request', requestId: 'r2', singerId: 's1', versionId: 'v1' });
  await press();
  // Can only be read after the press, which draws a random generation id for each start.
  const generationId = running.state.playback?.generationId ?? '';
  trial.perform({ type: 'skip', generationId, confirmed: true });
};

test.each([
  ['refused leaves the next song to start by itself', true, 'playing'],
  ['followed by Stop leaves it to the host', false, undefined],
])('a Play in the pause between two songs that is %s', async (_, goesOn, after) => {
  await endSongBeforePause();
  // Besides the sentence, the refusal carries the time at which it lapses, the same as the show's
  // next start.
  expect(await press()).toEqual({
    ok: false,
    error: 'Wait 1 seconds before starting the next song.',
    passesAtMs: trial.running.state.nextStartAtMs,
  });
  if (!goesOn) await execute({ type: 'stop' }, false);
  // Longer than the pause of one second. After Stop the status is undefined from the beginning, so
  // polling without this wait would succeed before an unwanted start could happen.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  await expect.poll(status).toBe(after);
});

/**
 * Goes through the answers to the host window, while press calls the actions directly. The table
 * below depends on this difference.
 */
const pressInHostWindow = async () => playbackAnswers(trial.services).playPause(true);

// The last column says whether automation is to start the next song by itself again after the
// Play.
test.each<[string, play: () => Promise<unknown>, goesOn: boolean]>([
  [
    'pressed once and again in the host window lets it start after the pause',
    () => Promise.all([pressInHostWindow(), pressInHostWindow()]).then(pressInHostWindow),
    true,
  ],
  ['pressed anywhere else leaves it there', press, false],
  ['of a script leaves it there', () => execute({ type: 'start' }, false), false],
  ['followed by Stop leaves it there', () => pressInHostWindow().then(() => execute({ type: 'stop' }, false)), false],
  [
    'leaves it there when no song is to start by itself',
    () => trial.running.changeSettings(() => ({ autoAdvance: false })).then(pressInHostWindow),
    false,
  ],
])(
  'the next song waits for the host since the sound outputs changed: a Play in the pause %s',
  async (_, play, goesOn) => {
    const { showAutomation, bumperMusic } = trial.services;
    await endSongBeforePause();
    // From here on the next song no longer starts by itself, until a Play in the host window
    // allows it.
    showAutomation.interruptAdvance('The sound outputs changed.');
    await bumperMusic.setOutputAvailable(false);
    // The last thing told to the host has to be a message that asks for Play.
    expect(asksForPlay(String(trial.told.at(-1)?.values[0]))).toBe(true);
    await play();
    // Nothing plays yet in any row, because the pause still runs; what differs is whether
    // automation is going to advance.
    expect([status(), showAutomation.advances]).toEqual([undefined, goesOn]);
    if (!goesOn) return;
    await expect.poll(status).toBe('playing');
    // The output was switched off above, so the start that follows must have brought it back.
    expect(bumperMusic.outputAvailable).toBe(true);
  },
);

const DRIVE_HANGS = { ok: false, error: 'The drive with the song doesn’t answer. Check its connection.' };

// isStopped presses Stop before the Play; isAlone leaves the song on the hanging drive as the only
// one in the queue.
test.each([
  ['the next singer begins', { isStopped: false, isAlone: false }],
  ['the next singer begins, also after Stop', { isStopped: true, isAlone: false }],
  ['his song begins once the drive answers, since nobody else can sing', { isStopped: true, isAlone: true }],
])('Play beside a drive that hangs: after 10 s the host reads why, and %s', async (_, { isStopped, isAlone }) => {
  const { running, file } = trial;
  // Resolved only in the isAlone row; in the others the file check stays pending to the end.
  const drive = Promise.withResolvers<void>();
  const isAsked = Promise.withResolvers<void>();
  // Only the copy hangs. The original file still answers, so the other request can be played.
  checkFile = async (path, signal) => {
    if (path !== file) {
      isAsked.resolve();
      await drive.promise;
    }
    return fingerprintMedia(path, signal);
  };
  // A real copy, so that it can be fingerprinted once the drive answers.
  copyFileSync(file, `${file}.hangs`);
  const media = running.store.media('v1');
  trial.perform(
    { type: 'addVersion', version: { id: 'v2', title: 'Song', artist: '', rating: 'clean' } },
    { type: 'request', requestId: 'hangs', singerId: 's1', versionId: 'v2' },
  );
  if (!isAlone) trial.perform({ type: 'request', requestId: 'plays', singerId: 's1', versionId: 'v1' });
  // v2 gets the media entry of v1 under the path of the copy.
  running.store.save(running.state, media ? [{ ...media, id: 'v2', path: `${file}.hangs` }] : []);
  await press();
  // Faked only after the first song has started in real time; from here the test moves the clock
  // itself.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  trial.perform({ type: 'skip', generationId: running.state.playback?.generationId ?? '', confirmed: true });
  if (isStopped) await execute({ type: 'stop' }, false);
  const pressed = press();
  // The clock may move only once the check has reached the drive, or the ten seconds could pass
  // before anyone waits for them.
  await isAsked.promise;
  vi.advanceTimersByTime(10_000);
  expect(await pressed).toEqual(DRIVE_HANGS);
  // Each call moves the clock by a quarter of a second, so polling it also drives the timers of
  // the automation.
  const sings = () => {
    vi.advanceTimersByTime(250);
    return running.state.playback?.requestId;
  };
  if (isAlone) {
    // Forty steps of 250 ms make ten more seconds, in which the song must not begin while the
    // drive is silent.
    for (let second = 0; second < 40; second += 1) expect(sings()).toBeUndefined();
    drive.resolve();
  }
  await expect.poll(sings).toBe(isAlone ? 'hangs' : 'plays');
});

test('Play in mid-song while its drive hangs says so after 10 s, and goes on once the drive answers', async () => {
  const { file } = trial;
  await press();
  // The second press pauses, so the press under test is a resume of the same song.
  await press();
  // So that it has to be read anew.
  utimesSync(file, 1, 1);
  const drive = Promise.withResolvers<void>();
  let isAsked = false;
  checkFile = async (path, signal) => {
    isAsked = true;
    await drive.promise;
    return fingerprintMedia(path, signal);
  };
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const pressed = press();
  await expect.poll(() => isAsked).toBe(true);
  vi.advanceTimersByTime(10_000);
  // The song stays paused rather than being dropped, which lets the next press go on with it.
  expect([await pressed, status()]).toEqual([DRIVE_HANGS, 'paused']);
  drive.resolve();
  expect(await press()).toEqual({ ok: true });
  expect(status()).toBe('playing');
});

test('a Play while the next song is about to start by itself plays it at once', async () => {
  const { running, services } = trial;
  trial.perform({ type: 'request', requestId: 'r2', singerId: 's1', versionId: 'v1' });
  await press();
  const { bumperMusic } = services;
  const waits = Promise.withResolvers<void>();
  // A copy whose karaokeStarting never resolves holds the automatic start at this point, while
  // waits tells the test that it got there.
  services.bumperMusic = {
    ...bumperMusic,
    karaokeStarting() {
      waits.resolve();
      return new Promise(() => {});
    },
  };
  trial.perform({ type: 'skip', generationId: running.state.playback?.generationId ?? '', confirmed: true });
  await waits.promise;
  // Puts the real service back, so that only the automatic start hangs and the press can get
  // through.
  services.bumperMusic = bumperMusic;
  expect(await press()).toEqual({ ok: true });
  expect(status()).toBe('playing');
});

test('a singer display that doesn’t come up: Stop ends the wait', async () => {
  let opens = false;
  // Changes the display object of the trial in place; its page never gets ready.
  Object.assign(trial.parts.display ?? {}, {
    ensureReady() {
      opens = true;
      return new Promise(() => {});
    },
  });
  const pressed = press();
  // Stop has to come while the press is waiting for the display, not before it.
  await expect.poll(() => opens).toBe(true);
  await execute({ type: 'stop' }, false);
  expect(await pressed).toEqual({ ok: false, error: 'Playback was cancelled.' });
});

test.each<[string, meanwhile: () => void, answer: HostActionResult]>([
  ['the song plays then', () => {}, { ok: true }],
  [
    'the song may be gone by then',
    () => trial.perform({ type: 'removeRequest', requestId: 'r1' }),
    {
      ok: false,
      error: 'The selected track changed while opening the player. Review the queue and press Play again.',
    },
  ],
])('a singer display that has yet to load: %s', async (_, meanwhile, answer) => {
  // A display that is not ready makes playNext wait for the page before it compares the turn with
  // the one it began with.
  const display = Object.assign(trial.parts.display ?? {}, {
    ready: false,
    async ensureReady() {
      // Runs before the page counts as ready, so a removed request falls exactly between choosing
      // the turn and starting it.
      meanwhile();
      display.ready = true;
    },
  });
  expect(await press()).toEqual(answer);
});

test('Play takes the turn that the host reads as the next, and sings nobody else’s song when it can’t start', async () => {
  const { running, services } = trial;
  const queue = (id: string) =>
    trial.perform(
      { type: 'addVersion', version: { id, title: id, artist: '', rating: 'clean' } },
      { type: 'request', requestId: `of ${id}`, singerId: 's1', versionId: id },
    );
  const unavailable = { ok: false, error: 'The source file is unavailable. Relink the song in Song Library.' };
  // Turns go by order of request here, which makes the next one predictable.
  running.writeSettings({ ...running.settings, rotationMode: 'fifo' });
  queue('failed');
  queue('coming');
  // This one is known to be missing and is passed over. The song "coming" has no media either, but
  // is not marked, so it is still named as next.
  services.mediaReview = { ...services.mediaReview, missingSongs: new Set(['failed']) };
  trial.perform({ type: 'removeRequest', requestId: 'r1' });
  expect(await press()).toEqual(unavailable);
  // The refused turn stays staged, so the host sees whose song is in the way.
  expect(running.state.stagedRequestId).toBe('of coming');

  // Its file vanishes after all were last looked at, and another singer's song is there.
  queue('here');
  const media = running.store.media('v1');
  // Only "here" gets a real file; the turn before it still has none.
  running.store.save(running.state, media ? [{ ...media, id: 'here' }] : []);
  trial.perform({ type: 'release' });
  // The same refusal as before: a playable song further back does not take the turn.
  expect(await press()).toEqual(unavailable);
  expect(status()).toBeUndefined();
});

test('Play takes whom the screens name, not the staged singer whose song can’t start', async () => {
  const { running, services } = trial;
  const media = running.store.media('v1');
  trial.perform({ type: 'addVersion', version: { id: 'here', title: 'Here', artist: '', rating: 'clean' } });
  running.store.save(running.state, media ? [{ ...media, id: 'here' }] : []);
  trial.perform({ type: 'request', requestId: 'r2', singerId: 's1', versionId: 'here' });
  // Marks the song of the staged r1 as missing, so that r2 becomes the turn to be named.
  services.mediaReview = { ...services.mediaReview, missingSongs: new Set(['v1']) };
  // r1 is still staged before the press; it is the press that brings r2 on stage.
  expect(running.state.stagedRequestId).toBe('r1');
  expect(await press()).toEqual({ ok: true });
  expect(running.state.playback?.requestId).toBe('r2');
});

test('Play says why a song can’t be read, and the next Play is still the same singer’s', async () => {
  const { running, services } = trial;
  const media = running.store.media('v1');
  trial.perform({ type: 'addVersion', version: { id: 'here', title: 'Here', artist: '', rating: 'clean' } });
  running.store.save(running.state, media ? [{ ...media, id: 'here' }] : []);
  trial.perform({ type: 'request', requestId: 'r2', singerId: 's1', versionId: 'here' });
  // EACCES means that reading was denied, which is different from a file that is gone.
  const denied = Object.assign(new Error('Not for you.'), { code: 'EACCES' });
  // These parts serve only the replaced playbackStart; the actions keep the parts from the setup.
  const parts = createPlaybackParts(running, services.underWay, () => Promise.reject(denied));
  const { playbackStart } = services;
  services.playbackStart = createPlaybackStart(running, services, parts);
  expect(await press()).toEqual({ ok: false, error: expect.stringMatching(/, then press Play to retry\.$/) });
  // A denied read must not mark the song as missing, or the next Play would pass over r1 and take
  // r2.
  expect(services.preparation.missingSongs).toEqual(new Set());
  services.playbackStart = playbackStart;
  expect(await press()).toEqual({ ok: true });
  expect(running.state.playback?.requestId).toBe('r1');
});

test('with nothing to sing the singer display stays closed', async () => {
  trial.perform({ type: 'removeRequest', requestId: 'r1' });
  expect(await press()).toEqual({ ok: false, error: 'No eligible accepted request' });
  // The turn is looked for before the display is opened, so a refusal there opens nothing.
  expect(trial.opened).toBe(0);
});

test('the song that the host meant is over by now', async () => {
  await press();
  // playPause notes the playing song within the call itself. The skip below comes after that, so
  // the generations no longer match when the press compares them.
  const pressed = press();
  const generationId = trial.running.state.playback?.generationId ?? '';
  trial.perform({ type: 'skip', generationId, confirmed: true });
  expect(await pressed).toEqual({
    ok: false,
    error: 'The active song changed. Review the player and try again.',
  });
});

test('a song that is stopped while it goes back to its beginning holds up nothing', async () => {
  await press();
  const generation = trial.running.state.playback?.generationId;
  // Reports a position of 5 of 60 seconds in a seekable song, so that going back to 0 is a real
  // move.
  trial.services.playbackTimeline.playerMoved({ generation, position: 5, duration: 60, seekable: true });
  const restarted = actions.restart();
  // Stop may come only once the seek is on its way to the display.
  await expect.poll(() => trial.displayed).toContain('display:seek');
  const stopped = performance.now();
  await execute({ type: 'stop' }, false);
  expect(await restarted).toEqual({ ok: false, error: 'Playback was cancelled.' });
  // The clock is real here: the answer has to come from Stop itself, without a long wait for the
  // player.
  expect(performance.now() - stopped).toBeLessThan(4000);
});

test('whoever may no longer ask changes nothing', async () => {
  let isAuthorized = true;
  const pressed = actions.playPause(() => isAuthorized, true);
  // Withdrawn right after the call. The right is asked for again while the press runs, so having
  // had it at the beginning is not enough.
  isAuthorized = false;
  expect(await pressed).toEqual({ ok: false, error: 'Playback was cancelled.' });
  expect(status()).toBeUndefined();
});

test('a song played at once interrupts the one that plays, which waits for its turn again', async () => {
  await press();
  expect(await actions.playSongNow('v1')).toEqual({ ok: true });
  const { requests, playback } = trial.running.state;
  // The interrupted request goes back to staged, and the song played at once gets a request of its
  // own without a singer.
  expect(requests.map(({ singerId, status }) => [singerId, status])).toEqual([
    ['s1', 'staged'],
    [null, 'playing'],
  ]);
  expect(playback?.requestId).toBe(requests[1]?.id);
});

// The first id is in no library, v2 has no media file, and v3 belongs to a service without a
// connection.
test.each([
  ['nothing', 'The song is unavailable under the current show policy.'],
  ['v2', 'Prepare or relink this song before playing it now.'],
  ['v3', 'Playback is not connected for this service.'],
])('"%s" can’t be played at once', async (versionId, error) => {
  const song = { title: 'Song', artist: '', rating: 'clean' } as const;
  trial.parts.deployment = { karaFun: null } as never;
  trial.perform(
    { type: 'addVersion', version: { ...song, id: 'v2' } },
    {
      type: 'addVersion',
      version: { ...song, id: 'v3', source: { provider: 'karafun', catalog: 'catalog', songId: '17' } },
    },
  );
  expect(await actions.playSongNow(versionId)).toEqual({ ok: false, error });
});
