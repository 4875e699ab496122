/*
 * Drives a whole running trial through commands and checks what comes of each: the state in
 * memory, the saved show, the messages told to the host, and the services that are set in motion.
 * Every test gets a trial of its own, and most bring it to a playing song, or part of the way
 * there, with the shared command list. Faults are put in by spying on the store or by replacing a
 * service on the trial, which takes effect because services are looked up when they are needed.
 * The tests about time use fake timers.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ShowCommand } from '../../domain/show/commands.ts';
import { singerAvailable } from '../../domain/show/singer-availability.ts';
import { type CommandOutcome, type ShowState, SINGER_ON_HOLD } from '../../domain/show/state.ts';
import { type RunningTrial, runningTrial } from '../running.fixture.ts';
import type { Services } from '../services.ts';
import { type GivenCommand, HOST } from './apply-commands.ts';

const MINUTE = 60_000;

let trial: RunningTrial;
// A trial for each test, since the tests replace services, break the store and count messages.
beforeEach(() => {
  trial = runningTrial();
});
// The real timers come back here also after a test that failed halfway, so that its fake clock
// doesn't reach the next one.
afterEach(() => {
  trial.close();
  vi.useRealTimers();
});

/**
 * 35 characters, 20 times: 700 in all, more than the 500 that the history takes. Completing this
 * song therefore also shows that a long title doesn't keep it from ending.
 */
const title = 'A song with a name that never ends '.repeat(20);
/**
 * The order counts, as some tests take only the beginning: the first three give a song and two
 * singers, the first four also a request, and all six a song that plays as g1.
 */
const singSong: readonly ShowCommand[] = [
  { type: 'addVersion', version: { id: 'v1', title, artist: 'Somebody', rating: 'clean', isDuet: true } },
  { type: 'addSinger', singer: { id: 's1', name: 'Ana' } },
  { type: 'addSinger', singer: { id: 's2', name: 'Bo' } },
  { type: 'request', requestId: 'r1', singerId: 's1', coSingerId: 's2', versionId: 'v1' },
  { type: 'stage' },
  { type: 'start', generationId: 'g1' },
];

/**
 * Stops at the first command that isn't accepted and names its type. Not for commands whose
 * refusal is expected.
 */
function performAll(commands: readonly ShowCommand[]): void {
  for (const command of commands) {
    expect(trial.running.perform(command, 'host'), command.type).toMatchObject({ ok: true });
  }
}

/**
 * The latest state that the host was told, not the first. The cast hides that it is undefined as
 * long as nothing was told.
 */
const shown = (): ShowState => trial.told.findLast(({ channel }) => channel === 'host:state')?.values[0] as ShowState;

test('a song from request to end: saved, shown without what only the rules need, and one row of history', () => {
  const followed: string[] = [];
  const { services, running } = trial;
  services.showAutomation = {
    ...services.showAutomation,
    // Gets the generation that was playing before the command; install reads it before it puts in
    // the new state.
    songEnded: (song) => void followed.push(`next after ${song}`),
  };
  services.bumperMusic = { ...services.bumperMusic, karaokeEnded: () => void followed.push('bumper') };
  performAll(singSong);
  expect(running.perform({ type: 'complete', generationId: 'g1' }, 'engine').ok).toBe(true);

  // The order in followCommand: the bumper music hears of the end before the automation does.
  expect(followed).toEqual(['bumper', 'next after g1']);
  expect(running.store.load()).toEqual(running.state);
  expect(shown()).toMatchObject({ revision: running.state.revision, receipts: [], usedGenerationIds: [] });
  // The receipts are still in the show itself. Without this check the empty list above would prove
  // nothing.
  expect(running.state.receipts.length).toBeGreaterThan(0);
  const { history } = running.store.collections.snapshot();
  expect(history).toMatchObject([{ generationId: 'g1', singer: 'Ana & Bo', outcome: 'completed' }]);
});

// A refused command leaves a receipt, so the state is a new one that is saved and broadcast. The
// commands to follow are empty then, and that is why a refused pause doesn't cancel a pending
// start.
test('a refusal is kept and shown, but nothing follows from it', () => {
  const cancelPending = vi.fn();
  trial.services.playbackStart = { ...trial.services.playbackStart, cancelPending };
  expect(trial.running.perform({ type: 'pause' }, 'host')).toMatchObject({ ok: false });
  expect(cancelPending).not.toHaveBeenCalled();
  expect(trial.running.store.load()?.receipts).toHaveLength(1);
  expect(shown()).toBeDefined();
});

// The first command, addVersion, is saved before it is installed. When the save throws, the error
// reaches the caller and the very same state object stays in place.
test('a show that cannot be saved stays as it was', () => {
  const before = trial.running.state;
  vi.spyOn(trial.running.store, 'save').mockImplementation(() => {
    throw new Error('The disk is full.');
  });
  expect(() => performAll(singSong)).toThrow('The disk is full.');
  expect(trial.running.state).toBe(before);
});

// These three types are installed and published before the save, and a save that fails is told
// instead of thrown. So the commands succeed here although no save does.
test('the room hears of a pause, a resume and a stop before they are saved, and also when they can’t be', async () => {
  const { running, parts, told } = trial;
  performAll(singSong);
  const shownToSingers: unknown[] = [];
  parts.publishDisplay = () => void shownToSingers.push(running.state.playback?.status);
  const faults = vi.spyOn(console, 'error').mockImplementation(() => {});
  const save = vi.spyOn(running.store, 'save').mockImplementation((state) => {
    // The singers must have been shown the status that is only now being saved. saveOrTell catches
    // what is thrown in here, a failed expectation too, so it takes the exact notices below to
    // bring that to light.
    expect(shownToSingers.at(-1)).toBe(state.playback?.status);
    throw Object.assign(new Error('database or disk is full'), { errcode: 13 });
  });
  performAll([{ type: 'pause' }, { type: 'resume' }, { type: 'pause' }]);
  expect(running.state.playback?.status).toBe('paused');
  const notice = 'The show could not be saved. The disk is full. Make room on it, then try again.';
  // Polled, because each notice waits for setImmediate so as to come after the answer to the
  // command. One for each of the three failed saves.
  await expect
    .poll(() => told.filter(({ channel }) => channel === 'host:show-notice').map(({ values }) => values[0]))
    .toEqual([notice, notice, notice]);

  save.mockRestore();
  // An ordinary command saves the whole show, and with it the pause that couldn't be saved before.
  performAll([{ type: 'renameSinger', singerId: 's1', name: 'Anna' }]);
  expect(running.store.load()?.playback?.status).toBe('paused');
  performAll([{ type: 'stop' }]);
  expect(running.store.load()).toEqual(running.state);
  faults.mockRestore();
});

// Staging is worked out before the save, so request and staging go into one save. The broadcast
// afterwards tries to stage again, finds nothing to change and doesn't save.
test('the next song is staged and saved with the command that makes room for it, unless the host released it', () => {
  const { running, services } = trial;
  performAll(singSong);
  services.showAutomation.allowStaging();
  const save = vi.spyOn(running.store, 'save');
  performAll([{ type: 'request', requestId: 'r2', singerId: 's2', versionId: 'v1' }]);
  expect(save).toHaveBeenCalledOnce();
  expect(running.state.stagedRequestId).toBe('r2');
  expect(running.store.load()).toEqual(running.state);
  // Here performAll skips the staging, and followCommand suspends it before the broadcast comes to
  // stageAnew. Without either, r2 would be staged again at once.
  performAll([{ type: 'release' }]);
  expect(running.state.stagedRequestId).toBeNull();
});

test('a script that repeats itself gets its first answer again, and one that saw an older show is refused', () => {
  const { running, told } = trial;
  const { showId, hostEpoch, revision } = running.state;
  const script = { role: 'host', id: 'script' } as const;
  // Both commands claim to have seen the same revision. The first raises it by one, which makes
  // the second too late.
  const seen = { showId, hostEpoch, expectedRevision: revision };
  const addSinger = (id: string, name: string) => ({ type: 'addSinger', singer: { id, name } }) as const;
  const first: GivenCommand = { ...seen, commandId: 'c1', actor: script, command: addSinger('s1', 'Ana') };
  const late: GivenCommand = { ...seen, commandId: 'c2', actor: script, command: addSinger('s2', 'Bo') };

  const added = running.performAll([first], []);
  expect(added).toEqual({ ok: true, revision: revision + 1 });
  const conflict = running.performAll([late], []);
  expect(conflict).toMatchObject({ ok: false, code: 'REVISION_CONFLICT', revision: revision + 1 });
  performAll([addSinger('s3', 'Cem')]);

  const { state } = running;
  const heard = told.length;
  // The repeated commands get the answers they got then, with the old revision, although Cem has
  // been added since. The same id from another actor is no repetition and is refused.
  expect(running.performAll([first], [])).toEqual(added);
  expect(running.performAll([late], [])).toEqual(conflict);
  expect(running.performAll([{ ...first, actor: HOST }], [])).toMatchObject({ ok: false, code: 'COMMAND_ID_REUSED' });
  expect(running.state).toBe(state);
  // performAll returns early when the state is the same object, so there is no save and no
  // broadcast.
  expect(told).toHaveLength(heard);
});

test('a new song, its file and its request are saved together or not at all, and can be repeated', () => {
  const { running } = trial;
  const { showId, hostEpoch, revision } = running.state;
  const version = { id: 'v1', title: 'One', artist: 'Somebody', rating: 'clean' } as const;
  const file = { id: 'v1', path: '/songs/one.mp4', fingerprint: '1'.repeat(64) };
  // Only the first command names the revision it saw; the second builds on the first, which has
  // raised it. The prefix gives each attempt command ids of its own, so that b isn't taken for a
  // repetition of a.
  const songFor = (singerId: string | null, id: string): readonly GivenCommand[] => [
    {
      ...{ commandId: `${id}:song`, showId, hostEpoch, expectedRevision: revision },
      ...{ actor: HOST, command: { type: 'addVersion', version } },
    },
    {
      ...{ commandId: `${id}:request`, actor: HOST },
      command: { type: 'request', requestId: 'r1', singerId, versionId: 'v1' },
    },
  ];
  const before = running.state;
  // The song alone would be fine, but its request names an unknown singer. Neither the song, nor
  // its file, nor a receipt remains.
  expect(running.performAll(songFor('nobody', 'a'), [file])).toMatchObject({ ok: false, code: 'INVALID', revision });
  expect(running.state).toBe(before);
  expect(running.store.load()).toBeNull();
  expect(running.store.media('v1')).toBeNull();

  const added = running.performAll(songFor(null, 'b'), [file]);
  expect(added).toEqual({ ok: true, revision: revision + 2 });
  expect(running.store.media('v1')).toEqual(file);
  expect(running.store.load()).toMatchObject({ versions: [version], requests: [{ id: 'r1' }] });
  performAll([{ type: 'addSinger', singer: { id: 's1', name: 'Ana' } }]);
  // The revision that these commands expect is long past, yet they get their first answer and not
  // a conflict.
  expect(running.performAll(songFor(null, 'b'), [file])).toEqual(added);

  // Without a command id this is a new attempt to add v1. It is refused, and the other path must
  // not replace the file that is kept.
  const again = { actor: HOST, command: { type: 'addVersion', version } } as const;
  expect(running.performAll([again], [{ ...file, path: '/songs/other.mp4' }]).ok).toBe(false);
  expect(running.store.media('v1')).toEqual(file);
});

test('a guest who changes the show after a failed save builds on what the host did, whatever breaks then', () => {
  const { running, services } = trial;
  performAll(singSong);
  // A guest's road: apply and write in one transaction, and install only after it, through
  // committed. It doesn't go through performAll, but shares apply and install with it.
  const request = running.store.openRemoteQueue(
    ({ show, committed }) =>
      (given: GivenCommand): CommandOutcome => {
        const { state, outcome } = show.transaction(() => {
          // After a save that failed, this read must give the paused show that the store goes on
          // from, not the older one that was saved last. Otherwise the guest's request would undo
          // the pause.
          const result = running.apply(show.read() ?? running.state, [given]);
          show.write(result.state);
          return result;
        });
        committed(state, [given.command]);
        return outcome;
      },
    running.install,
    () => {},
  );
  const command = { type: 'request', requestId: 'r2', singerId: 's2', versionId: 'v1' } as const;
  const song: GivenCommand = { actor: { role: 'singer', id: 's2' }, command };

  const faults = vi.spyOn(console, 'error').mockImplementation(() => {});
  const save = vi.spyOn(running.store, 'save').mockImplementation(broken);
  performAll([{ type: 'pause' }]);
  save.mockRestore();
  // Both are steps of the broadcast, one before and one after the host is told. Each step is
  // guarded by itself, so the host still hears of the request.
  services.showAutomation = { ...services.showAutomation, observe: broken };
  services.preparation = { ...services.preparation, publish: broken };
  expect(request(song)).toMatchObject({ ok: true });
  expect(shown()).toMatchObject({ playback: { status: 'paused' }, requests: [{ id: 'r1' }, { id: 'r2' }] });
  expect(running.store.load()).toBe(running.state);
  performAll([{ type: 'stop' }]);
  faults.mockRestore();
});

/**
 * Declared below its first use, which works because the test above reads it only when it runs,
 * after the whole module was loaded.
 */
const broken = () => {
  throw new Error('broken');
};

// Each case replaces one method of a service and keeps the others. A staging that throws leaves
// the state as the command made it; the other faults are caught in the broadcast.
test.each<[string, (services: Services) => Partial<Services>]>([
  ['the automatic start', ({ showAutomation }) => ({ showAutomation: { ...showAutomation, observe: broken } })],
  ['staging', ({ showAutomation }) => ({ showAutomation: { ...showAutomation, stageNext: broken } })],
  ['a follower', ({ preparation }) => ({ preparation: { ...preparation, publish: broken } })],
  ['a publication', ({ playbackTimeline }) => ({ playbackTimeline: { ...playbackTimeline, publish: broken } })],
])('%s that fails never hides a change that was saved', (_, fault) => {
  const report = vi.spyOn(console, 'error').mockImplementation(() => {});
  Object.assign(trial.services, fault(trial.services));
  performAll(singSong.slice(0, 4));
  expect(shown().requests).toHaveLength(1);
  expect(report).toHaveBeenCalled();
  report.mockRestore();
});

test('a singer who was away comes back by the clock', () => {
  // Before the first command, so that the deadlines set by these commands use the fake clock.
  vi.useFakeTimers();
  performAll(singSong.slice(0, 3));
  performAll([
    { type: 'setSingerAvailability', singerId: 's1', minutes: 2 },
    { type: 'setSingerAvailability', singerId: 's2', minutes: 1 },
    { type: 'holdSinger', singerId: 's1' },
  ]);
  const before = trial.told.length;
  // The hold replaces the two minutes of s1, so only the one minute of s2 runs: nothing at 59,999
  // ms, a broadcast at 60,000, and no timer left after it, as a hold has no end.
  vi.advanceTimersByTime(59_999);
  expect(trial.told).toHaveLength(before);
  vi.advanceTimersByTime(1);
  expect(trial.told.length).toBeGreaterThan(before);
  expect(vi.getTimerCount()).toBe(0);
});

test('a clock that is set back keeps nobody away for longer, nor sends anybody away again', () => {
  vi.useFakeTimers();
  const { running } = trial;
  performAll(singSong.slice(0, 3));
  const away = () => running.state.singers.filter(({ id }) => !singerAvailable(running.state, id, Date.now()));
  performAll([{ type: 'setSingerAvailability', singerId: 's1', minutes: 1 }]);
  vi.advanceTimersByTime(MINUTE);
  performAll([{ type: 'setSingerAvailability', singerId: 's2', minutes: 20 }]);
  vi.advanceTimersByTime(5 * MINUTE);
  // Moves the clock but not the time that has passed, whereas advanceTimersByTime moves both.
  vi.setSystemTime(Date.now() - 180 * MINUTE);
  performAll([{ type: 'renameSinger', singerId: 's1', name: 'Anna' }]);
  // By the clock alone, s1 would be away for another 175 minutes and s2 for 195. By the time that
  // has passed, s1 is back and s2 has 15 of its 20 minutes left.
  expect(away()).toMatchObject([{ id: 's2', unavailableUntilMs: Date.now() + 15 * MINUTE }]);

  // Noticed only when the time has come.
  vi.setSystemTime(Date.now() - 180 * MINUTE);
  // No command comes after the clock was set back, so the deadline's own timer has to bring s2
  // back after 15 minutes.
  vi.advanceTimersByTime(15 * MINUTE);
  expect(away()).toEqual([]);

  // Nor does one that was ahead for a moment bring anybody back.
  performAll([{ type: 'setSingerAvailability', singerId: 's2', minutes: 20 }]);
  // Two hours ahead and back again, with a command each time so that the show looks at the clock.
  // While it is ahead the 20 minutes seem over, but they must still count once it is right again.
  for (const [minutes, name] of [[120, 'Ann'] as const, [-120, 'Anna'] as const]) {
    vi.setSystemTime(Date.now() + minutes * MINUTE);
    performAll([{ type: 'renameSinger', singerId: 's1', name }]);
  }
  expect(away()).toMatchObject([{ id: 's2' }]);
});

test('a clock that is set back in mid-song takes nobody’s turn who has come back', () => {
  vi.useFakeTimers();
  const { running, services } = trial;
  performAll(singSong);
  performAll([{ type: 'setSingerAvailability', singerId: 's2', minutes: 1 }]);
  vi.advanceTimersByTime(MINUTE);
  services.showAutomation.allowStaging();
  performAll([
    { type: 'request', requestId: 'r2', singerId: 's2', versionId: 'v1' },
    { type: 'request', requestId: 'r3', singerId: 's1', versionId: 'v1' },
  ]);
  // The minute of s2 is over, but its end now lies 180 minutes ahead by the clock. Taken at its
  // word, r2 would lose its place to r3.
  vi.setSystemTime(Date.now() - 180 * MINUTE);
  performAll([{ type: 'renameSinger', singerId: 's1', name: 'Anna' }]);
  expect(running.state.stagedRequestId).toBe('r2');
});

test('in a show from a computer whose clock was ahead nobody is away for longer than an hour', () => {
  const { running } = trial;
  performAll(singSong.slice(0, 3));
  const singers = running.state.singers.map((singer, index) => ({
    ...singer,
    unavailableUntilMs: index === 0 ? SINGER_ON_HOLD : Date.now() + 180 * MINUTE,
  }));
  // Puts the state in without the rules, like a show that comes from elsewhere. The broadcast then
  // refreshes the deadlines, which cuts the 180 minutes to 60 and leaves the hold alone.
  running.installShowState({ ...running.state, singers });
  running.broadcast();
  const [held, away] = running.state.singers.map(({ unavailableUntilMs }) => unavailableUntilMs);
  expect(held).toBe(SINGER_ON_HOLD);
  expect(away).toBeLessThanOrEqual(Date.now() + 60 * MINUTE);
});
