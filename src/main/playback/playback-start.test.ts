/*
 * Tests how songs start and resume, with files on disk and the show from the song fixture, while
 * stubs stand in for the bumper music and, where a test needs it, for the song's service or the
 * file check. Each test gets a fresh trial, and some build their own playback parts to put in a
 * file check of their own. The waits within a start are the main subject: a test holds one open,
 * changes something meanwhile, and then looks at the answer, the show's state and what the music
 * or the displays were told.
 */
import { getEventListeners } from 'node:events';
import {
  appendFileSync,
  copyFileSync,
  renameSync,
  rmSync,
  statSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import promises from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ShowCommand } from '../../domain/show/commands.ts';
import type { StreamingSource } from '../../domain/songs/library-version.ts';
import { beforeAbort } from '../../shared/before-abort.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { BumperMusic } from '../bumpers/bumper-music.ts';
import { queueOnSingerDisplay } from '../displays/queue-view.ts';
import type { CheckSongFile } from '../media/check-song-file.ts';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
import { NoConnection } from '../preparation/preparation-queue.ts';
import type { SongPreparation } from '../preparation/song-preparation.ts';
import type { ActiveSong } from './active-song.ts';
import { createPlaybackParts } from './playback-parts.ts';
import type { PlaybackStart } from './playback-start.ts';
import { createPlaybackStart } from './playback-start.ts';
import { createSongServer } from './serve-song.ts';
import { createShowAutomation } from './show-automation.ts';
import { type SongTrial, songTrial } from './song.fixture.ts';

let trial: SongTrial;
let song: ActiveSong;
let playback: PlaybackStart;
/** What the bumper music was told. */
let music: string[];

beforeEach(() => {
  trial = songTrial();
  const { running, services } = trial;
  music = [];
  services.bumperMusic = {
    ...services.bumperMusic,
    // Notes the call and is done at once, so by default no start waits for the music.
    karaokeStarting: async () => void music.push('off'),
    karaokeEnded: () => void music.push('may play'),
  };
  // Automation and start get the same parts, so that both see one active song. The start looks up
  // its services when it needs them, which is why a test may still replace one in `services`
  // afterwards.
  const parts = createPlaybackParts(running, services.underWay, fingerprintMedia);
  song = parts.song;
  services.showAutomation = createShowAutomation(running, services, parts);
  playback = createPlaybackStart(running, services, parts);
  services.playbackStart = playback;
});
afterEach(() => trial.close());

test('a song starts, and resumes without being read again while its file is the same', async () => {
  expect(await playback.start()).toEqual({ ok: true });
  expect(song.certificate).toMatchObject({ id: 'v1', generation: trial.running.state.playback?.generationId });
  trial.perform({ type: 'pause' });
  const { certificate } = song;
  expect(await playback.resume()).toEqual({ ok: true });
  // Compared by reference: each start or resume writes a new certificate, but the identity object
  // stays the same only if the file wasn't read again.
  expect(song.certificate?.identity).toBe(certificate?.identity);
  expect(music).toEqual(['off', 'off']);
});

test('a right that lasts for the night keeps no song that was sung with it', async () => {
  const { services } = trial;
  const { signal: ended } = new AbortController();
  services.preparation = { ...services.preparation, authorise: async () => ({ ended }), mayPlay: () => true };
  expect(await playback.start()).toEqual({ ok: true });
  trial.perform({ type: 'pause' });
  expect(await playback.resume()).toEqual({ ok: true });
  // Start and resume each listen for the end of the right, and the later listener replaces the
  // earlier one. Without that, a right that never ends would hold on to each song sung with it.
  expect(getEventListeners(ended, 'abort')).toHaveLength(1);
  playback.songEnded();
  expect(getEventListeners(ended, 'abort')).toHaveLength(0);
});

const RELINK = 'The song file has changed since import. Relink the original file before playing.';
const GONE = 'The source file is unavailable. Right-click the song in Song Library and choose Relink File.';
const CANCELLED = 'Playback was cancelled.';
const RECORDING =
  'The saved recording has changed. Choose Prepare Song / Retry in Song Library, and press Play when it’s ready.';
/**
 * Gives the version a source, which decides the sentence the host reads, and then other content,
 * so that the fingerprint no longer fits. The version is changed in place, so the state object
 * remains the same one.
 */
const damage = (source: StreamingSource) => () => {
  const { running, services } = trial;
  Object.assign(running.state.versions[0] ?? {}, { source });
  services.preparation = { ...services.preparation, authorise: async () => null };
  writeFileSync(trial.file, 'another song');
};
/**
 * Performs commands while a start is waiting. A release followed by a stage cancels it too: the
 * start holds to the intent it captured at the beginning, not to whatever is staged in the end.
 */
const meanwhile =
  (...commands: readonly ShowCommand[]) =>
  () =>
    trial.perform(...commands);

test.each<[string, before: () => void, during: () => void, answer: string]>([
  ['a file that was edited', () => writeFileSync(trial.file, 'another song'), () => {}, RELINK],
  [
    'a downloaded video that was edited',
    damage({ provider: 'youtube', videoId: 'umbrellas17' }),
    () => {},
    'The saved video has changed. Choose Download Video / Retry in Song Library, and press Play when it’s ready.',
  ],
  [
    'a video of Party Tyme that was damaged',
    damage({ provider: 'partytyme', catalog: 'consumer', videoId: '17' }),
    () => {},
    RECORDING,
  ],
  [
    'a recording of KaraFun that was damaged',
    damage({ provider: 'karafun', catalog: 'catalog', songId: '17' }),
    () => {},
    RECORDING,
  ],
  [
    'a file that was edited, with the size and time that it had',
    () => {
      // With the old times put back, only the content can give the edit away. A start therefore
      // has to read the whole file; comparing size and time would let this one through.
      const { atime, mtime } = statSync(trial.file);
      writeFileSync(trial.file, 'a tune');
      utimesSync(trial.file, atime, mtime);
    },
    () => {},
    RELINK,
  ],
  ['a file that is gone', () => rmSync(trial.file), () => {}, GONE],
  ['a stop', () => {}, () => playback.cancelPending(), CANCELLED],
  ['a next song taken back', () => {}, meanwhile({ type: 'release' }, { type: 'stage' }), CANCELLED],
  ['a singer who leaves', () => {}, meanwhile({ type: 'holdSinger', singerId: 's1' }), CANCELLED],
  [
    'bumper music that begins',
    () => void Object.assign(trial.services.bumperMusic, { starting: true }),
    () => {},
    'Wait for bumper music to finish starting before starting karaoke.',
  ],
])('%s: nothing starts, and the show is as before', async (_, before, during, answer) => {
  before();
  // Not awaited yet: the start runs up to its first wait, and `during` takes place within that
  // wait.
  const started = playback.start();
  during();
  // Taken after `during`, which may change the show by its own commands. From here on the refused
  // start must leave the very same state object.
  const { state } = trial.running;
  expect(await started).toEqual({ ok: false, error: answer });
  expect(trial.running.state).toBe(state);
  // The check fails before the music is asked to end, so it hears neither that karaoke starts nor
  // that it has ended.
  expect({ music, inTransition: trial.services.underWay.has('playbackTransition') }).toEqual({
    music: [],
    inTransition: false,
  });
});

test.each<[string, change: () => void, status: number]>([
  ['the one that was checked', () => {}, 200],
  [
    'replaced before the check',
    () => {
      // The content stays the same, but another file now lies at the path. The fingerprint still
      // fits, so the song may start, while what was loaded early belongs to the file before.
      copyFileSync(trial.file, `${trial.file}.new`);
      renameSync(`${trial.file}.new`, trial.file);
    },
    404,
  ],
])('the singer display loads a song before it starts as long as its file is %s', async (_, change, status) => {
  const { running, services } = trial;
  const parts = createPlaybackParts(running, services.underWay, (path, signal) => {
    change();
    return fingerprintMedia(path, signal);
  });
  const serve = createSongServer(running, services, parts);
  const load = async () => {
    // The address that the display would use: the early one before the command, then that of the
    // playing song. With neither, the made-up path finds nothing.
    const path = parts.song.early?.generation ?? running.state.playback?.generationId ?? 'none';
    const { status, body } = await serve({ path, headers: {}, signal: new AbortController().signal });
    // Reads a streamed body to its end, so that no half-read file stays open.
    if (body && !(body instanceof Uint8Array)) await text(body);
    return status;
  };
  const early = Promise.withResolvers<number>();
  // This runs after the file was checked and before the start command, so the load in here comes
  // while no song plays yet.
  services.bumperMusic.karaokeStarting = async () => early.resolve(await load());
  const { play } = createPlaybackStart(running, services, parts);
  const command = { type: 'start', generationId: 'g1' } as const;
  const wish = { command, recovery: null, opening: null, transportCurrent: null, automaticCurrent: null };
  expect(await play(wish)).toEqual({ ok: true });
  expect(await early.promise).toBe(status);
  expect(await load()).toBe(200);
});

test('the singer display loads the staged song before Play, each file at an address of its own', async () => {
  const { running, services, perform, file, displayed } = trial;
  const addresses = new Set<string | undefined>();
  // Waits for an early address that hasn't been seen before, and remembers it. An address that is
  // used again would let the poll time out.
  const loaded = async () => {
    await expect.poll(() => song.early !== null && !addresses.has(song.early.generation)).toBe(true);
    addresses.add(song.early?.generation);
    return song.early?.generation;
  };
  services.showAutomation.changed();
  await loaded();
  expect(displayed).toContain('display:early-song');

  const other = `${file}.other`;
  copyFileSync(file, other);
  const { store } = running;
  const { fingerprint } = store.media('v1') ?? {};
  // Same version and fingerprint, but another path: this alone must lead to a new address.
  store.save(running.state, [{ id: 'v1', path: other, fingerprint: String(fingerprint) }]);
  services.showAutomation.changed();
  const last = await loaded();
  expect(await playback.start()).toEqual({ ok: true });
  // The start takes over the generation of the early load in place of its own random one, so the
  // display can play what it has already loaded.
  expect(running.state.playback?.generationId).toBe(last);
  expect(song.early).toBeNull();

  perform({ type: 'stop' });
  await loaded();
  // Replaces the file after it was loaded early. The start still succeeds, but the early load is
  // of the former file, so the song must play under an address that wasn't handed out before.
  copyFileSync(file, `${file}.new`);
  renameSync(`${file}.new`, other);
  expect(await playback.start()).toEqual({ ok: true });
  expect(addresses).not.toContain(running.state.playback?.generationId);
});

test('a file that changes after it was read, while the music ends', async () => {
  trial.services.bumperMusic = {
    ...trial.services.bumperMusic,
    // The file has passed its check by now. Only the last comparison of its identity, after the
    // music has ended, can notice the added byte.
    karaokeStarting: async () => appendFileSync(trial.file, '!'),
  };
  expect(await playback.start()).toMatchObject({
    error: 'The song file changed during verification. Check or relink the original file.',
  });
  // Nothing plays after the failure, so the music is told that it may go on. This test's own
  // `karaokeStarting` notes nothing, hence no 'off'.
  expect(music).toEqual(['may play']);
});

test('the full queue leaves the singers’ screen when a start begins, and returns when it fails or is given up', async () => {
  const { running, services, parts } = trial;
  running.writeSettings({ ...running.settings, showQueueBetweenSongs: true });
  // A pause that ended long ago, so it doesn't keep the song from starting.
  running.installShowState({ ...running.state, nextStartAtMs: 1 });
  const shown: boolean[] = [];
  // Works out at each publishing whether the queue would show, and notes only the changes.
  parts.publishDisplay = () => {
    const isShown = queueOnSingerDisplay(running, services);
    if (isShown !== shown.at(-1)) shown.push(isShown);
  };
  const givenUp = playback.start();
  playback.cancelPending();
  expect(await givenUp).toEqual({ ok: false, error: CANCELLED });
  writeFileSync(trial.file, 'another song');
  expect(await playback.start()).toEqual({ ok: false, error: RELINK });
  // Two tries, each with false when its transition begins and true when it ends: the first was
  // cancelled, the second failed on the edited file.
  expect(shown).toEqual([false, true, false, true]);
});

test('two starts at once: the second is refused; a large file is given up at once', async () => {
  // Reading it takes minutes.
  truncateSync(trial.file, 2 ** 38);
  // Left unawaited: the transition is under way as soon as the call returns, so the second start
  // is refused without reading anything.
  const first = playback.start();
  expect(await playback.start()).toEqual({
    ok: false,
    error: 'Wait for the current playback transition to finish.',
  });
  const asked = performance.now();
  playback.cancelPending();
  expect(await first).toEqual({ ok: false, error: CANCELLED });
  // A generous bound for slow machines, yet far too short for reading 2 ** 38 bytes, which are 256
  // GiB.
  expect(performance.now() - asked).toBeLessThan(10_000);
});

/**
 * Stands for a call that hangs. Whoever waits for it gets on only by giving up.
 */
const NEVER = new Promise<never>(() => {});

test.each<[string, hang: Partial<BumperMusic>]>([
  ['the output for the music between songs', { setOutputAvailable: () => NEVER }],
  ['the end of the music between songs', { karaokeStarting: () => NEVER }],
])('a start that waits for %s is given up at once, and the next one begins', async (_, hang) => {
  const { running, services } = trial;
  const { bumperMusic } = services;
  const givenUpBy = async (whatever: () => void) => {
    services.bumperMusic = { ...bumperMusic, ...hang };
    const started = playback.start();
    // Real time, for the start to check the file and arrive at the wait that hangs.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(services.underWay.has('playbackTransition')).toBe(true);
    whatever();
    services.bumperMusic = bumperMusic;
    // Looked at before the answer is awaited: giving up must end the transition at once, so that a
    // host who pressed Stop can press Play again without a refusal.
    expect(services.underWay.has('playbackTransition')).toBe(false);
    expect(await started).toEqual({ ok: false, error: CANCELLED });
  };
  await givenUpBy(playback.cancelPending);
  await givenUpBy(meanwhile({ type: 'release' }, { type: 'stage' }));
  expect(await playback.start()).toEqual({ ok: true });
  expect(running.state.playback?.status).toBe('playing');
});

const DRIVE_HANGS = 'The drive with the song doesn’t answer. Check its connection.';

/**
 * What a row of the table replaces; whatever it leaves out stays as it was.
 */
interface Answers {
  readonly authorise?: SongPreparation['authorise'];
  readonly checkFile?: CheckSongFile;
  readonly karaokeStarting?: BumperMusic['karaokeStarting'];
}

/** `asked`: to be called when somebody waits. */
test.each<[string, seconds: number, answers: (asked: () => void) => Answers, error: string]>([
  [
    'the drive with it',
    10,
    (asked) => ({
      checkFile() {
        asked();
        return NEVER;
      },
    }),
    DRIVE_HANGS,
  ],
  [
    'that drive after all was read, while the music ends',
    10,
    (asked) => ({
      async karaokeStarting() {
        // Replaced only now, so the earlier check of the file still got its answers. The sync that
        // follows carries the spy over to modules that import `lstat` by name.
        vi.spyOn(promises, 'lstat').mockReturnValue(NEVER);
        syncBuiltinESMExports();
        asked();
      },
    }),
    DRIVE_HANGS,
  ],
  [
    'that drive after the song’s service has answered',
    10,
    (asked) => ({
      authorise(_, __, isRead) {
        // Tells the start that something of the file has come. From here the drive's 10 s count
        // and not the service's 15 s, although the service's promise is what stays open.
        isRead?.();
        asked();
        return NEVER;
      },
    }),
    DRIVE_HANGS,
  ],
  [
    'that service',
    15,
    (asked) => ({
      async authorise(_, signal) {
        asked();
        // Ends only when the start's own time limit aborts the signal. `isRead` was never called,
        // so no limit for the drive runs beside it.
        return await beforeAbort(NEVER, signal).catch(() => {
          throw new NoConnection('No answer.');
        });
      },
    }),
    'No answer.',
  ],
])('a host who has pressed Play for a song, and nothing comes from %s, reads why after %i s', async (...given) => {
  const [, seconds, answers, error] = given;
  // `setImmediate` stays real, so that file access and promises still move on while the timeouts
  // stand still.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  // The built-in timeout doesn't follow the fake clock, so this one is built on the faked
  // `setTimeout`.
  vi.spyOn(AbortSignal, 'timeout').mockImplementation((ms) => {
    const over = new AbortController();
    setTimeout(() => over.abort(), ms);
    return over.signal;
  });
  // The order counts: the spy has to go before the sync, or modules that import `lstat` by name
  // would keep the one that hangs.
  onTestFinished(() => {
    vi.restoreAllMocks();
    syncBuiltinESMExports();
    vi.useRealTimers();
  });
  const { running, services } = trial;
  const isAsked = Promise.withResolvers<void>();
  const { checkFile = fingerprintMedia, authorise, karaokeStarting } = answers(isAsked.resolve);
  if (authorise) services.preparation = { ...services.preparation, authorise };
  if (karaokeStarting) services.bumperMusic = { ...services.bumperMusic, karaokeStarting };
  const parts = createPlaybackParts(running, services.underWay, checkFile);
  const started = createPlaybackStart(running, services, parts).start();
  await isAsked.promise;
  await new Promise(setImmediate);
  // For 10 s this goes to 9,999 ms, where the start must still be waiting; the one millisecond
  // after that must end it.
  vi.advanceTimersByTime(seconds * 1000 - 1);
  await new Promise(setImmediate);
  expect(services.underWay.has('playbackTransition')).toBe(true);
  vi.advanceTimersByTime(1);
  expect(await started).toEqual({ ok: false, error });
});

test('a start without the host waits 20 s for a drive that hangs, longer while something comes, and again once it answers', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { running, services } = trial;
  const drive = Promise.withResolvers<never>();
  let isRead: (() => void) | undefined;
  // Keeps the start's `isRead`, so that the test can act as a drive that delivers something, while
  // the read itself stays open.
  const parts = createPlaybackParts(running, services.underWay, (_, _signal, hear) => {
    isRead = hear;
    return drive.promise;
  });
  // With `automaticCurrent` set, the start counts as the show's own and gets 20 s for the drive
  // instead of the host's 10 s.
  const wish = { recovery: null, opening: null, transportCurrent: null, automaticCurrent: () => true };
  const { play } = createPlaybackStart(running, services, parts);
  const started = play({ ...wish, command: { type: 'start', generationId: 'g1' } });
  await expect.poll(() => isRead).toBeDefined();
  // Five times 15 s make 75 s, well over the limit of 20 s, but each `isRead` sets the timer back
  // to its beginning.
  for (let times = 0; times < 5; times += 1) {
    vi.advanceTimersByTime(15_000);
    isRead?.();
  }
  expect(services.underWay.has('playbackTransition')).toBe(true);
  vi.advanceTimersByTime(20_000);
  expect(await started).toEqual({ ok: false, error: DRIVE_HANGS });
  // Time alone tries nothing again: each read would keep a thread.
  vi.advanceTimersByTime(60 * 60_000);
  // An hour later the song is still held back, because the read that was given up hasn't ended.
  expect(services.preparation.hindrance('v1')).toBe(DRIVE_HANGS);
  // The next songs may lie on the same drive.
  for (const [generationId, longest] of [
    ['g2', 5_000],
    ['g3', 2_500],
    ['g4', 2_000],
    ['g5', 2_000],
  ] as const) {
    // Cleared so that the poll below waits for this start's own read, not for the one before.
    isRead = undefined;
    const next = play({ ...wish, command: { type: 'start', generationId } });
    await expect.poll(() => isRead).toBeDefined();
    // The limit is 5,000 ms divided by the number of files that hang, but at least 2,000 ms. One
    // gives 5,000 and two give 2,500; three would give 1,667 and four 1,250, so both get 2,000.
    vi.advanceTimersByTime(longest);
    expect(await next).toEqual({ ok: false, error: DRIVE_HANGS });
  }
  // A service that takes its time is no drive that hangs.
  const { preparation } = services;
  const answer = Promise.withResolvers<never>();
  // This service never calls `isRead`, so the drive's limit, by now 2 s, doesn't start, and 6 s of
  // waiting are still within the 7 s that a service has.
  services.preparation = { ...preparation, mayPlay: () => false, authorise: () => answer.promise };
  const online = play({ ...wish, command: { type: 'start', generationId: 'g6' } });
  vi.advanceTimersByTime(6_000);
  answer.reject(new NoConnection('No answer.'));
  expect(await online).toEqual({ ok: false, error: 'No answer.' });
  services.preparation = preparation;
  // Even a failure is an answer: the read has ended, and the song is no longer held back.
  drive.reject(new Error('The thread has ended.'));
  await expect.poll(() => services.preparation.hindrance('v1')).toBeNull();
});

test('the music between songs plays on while a full disk keeps the next one from starting', async () => {
  const isFull = () => {
    throw new Refusal('The disk is full.');
  };
  // A start by itself writes a checkpoint before the music is asked to end, so the full disk shows
  // while the music still plays.
  Object.assign(trial.running.store, { save: isFull, checkpoint: isFull });
  const command = { type: 'start', generationId: 'g1' } as const;
  const wish = { command, recovery: null, opening: null, transportCurrent: null, automaticCurrent: () => true };
  expect(await playback.play(wish)).toEqual({ ok: false, error: 'The disk is full.' });
  expect(music).toEqual([]);
});

test.each([
  ['EBUSY', true],
  ['EACCES', false],
])('a song that starts by itself and can’t be read (%s) comes again by itself: %s', async (code, comesAgain) => {
  const { running, services } = trial;
  // The code decides whether the trouble counts as passing, and with that whether the song is
  // tried again without the host.
  const failure = Object.assign(new Error('It can’t be read.'), { code });
  const parts = createPlaybackParts(running, services.underWay, () => Promise.reject(failure));
  const command = { type: 'start', generationId: 'g1' } as const;
  // Must be a start by itself: there an unreadable file is thrown and noted for the song, while a
  // host would only be given the sentence.
  const wish = { command, recovery: null, opening: null, transportCurrent: null, automaticCurrent: () => true };
  expect(await createPlaybackStart(running, services, parts).play(wish)).toMatchObject({ ok: false });
  expect(services.preparation.coming).toMatchObject({ v1: { comesAgain } });
});

test('a song that lost its sound resumes only from the failure that the host saw', async () => {
  await playback.start();
  trial.perform({ type: 'pause' });
  const generation = trial.running.state.playback?.generationId ?? '';
  // The resume below remembers revision 1 as what the host saw when he pressed Play.
  song.recovery = { generation, revision: 1 };
  const resumed = playback.resume();
  // A new failure while the file is being checked. The generation is the same, so only the
  // revision tells the two apart.
  song.recovery = { generation, revision: 2 };
  expect(await resumed).toMatchObject({
    error: 'The audio output changed while checking the song. Check the output and press Play again.',
  });
  expect(await playback.resume()).toEqual({ ok: true });
  // The refused resume stopped before telling the display, so only the second one did.
  expect(trial.displayed.filter((message) => message === 'display:output-recovery')).toHaveLength(1);
  expect(song.recovery).toBeNull();
});
