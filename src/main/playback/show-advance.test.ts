/*
 * Drives `createShowAdvance` through hand-made ports on a fake clock, to pin down when the next
 * song starts, when it waits for the host and what he reads. `trial` builds one show whose next
 * song and start answer are plain fields. A test changes them, lets time pass or calls a method,
 * and then compares the recorded starts, reports and armed states. Timers move only when a test
 * advances them, so the show doesn't see a changed field until a timer fires, `isCurrent` is
 * asked, or a call such as `changed`, `release` or `arm` makes it look.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { HostActionResult } from '../../bridges/show.ts';
import { createShowAdvance, type NextSong } from './show-advance.ts';

// The fixed start makes pauses easy to count: 1_030_000 is 30 seconds off, and a `notBeforeMs` of
// 0 is long past.
beforeEach(() => void vi.useFakeTimers({ now: 1_000_000 }));
afterEach(() => void vi.useRealTimers());

const READY: NextSong = {
  enabled: true,
  playing: false,
  requestId: 'r1',
  versionId: 'v1',
  notBeforeMs: 0,
  ready: true,
  error: null,
};

/**
 * Returns the very object that the ports read from, not a copy, so that a later `one.next = …` or
 * `one.answer = …` counts from the next call on.
 */
function trial(first: Partial<NextSong>) {
  const started: string[] = [];
  const reports: (readonly [string | null, boolean])[] = [];
  const told: boolean[] = [];
  const one = {
    next: { ...READY, ...first },
    canOthersSing: false,
    answer: Promise.resolve<HostActionResult | null>({ ok: true }),
    isCurrent: () => false,
    looks: 0,
    started,
    reports,
    told,
  };
  const advance = createShowAdvance({
    nextSong() {
      one.looks += 1;
      return one.next;
    },
    canOthersSing: () => one.canOthersSing,
    start(requestId, isCurrent) {
      started.push(requestId);
      // Keeps the check that the latest start was given, so that a test can ask at any moment
      // whether that start may still go on.
      one.isCurrent = isCurrent;
      return one.answer;
    },
    report: (...report) => void reports.push(report),
    tell: (armed) => void told.push(armed),
    // No test here expects a fault, so one that is reported throws.
    reportFault: (error) => expect.unreachable(String(error)),
  });
  return Object.assign(one, { advance });
}

test('the next song starts once, when the pause is over and its file has come', async () => {
  const one = trial({ notBeforeMs: 1_030_000, ready: false });
  one.advance.arm();
  await vi.advanceTimersByTimeAsync(30_000);
  expect([one.started, one.told]).toEqual([[], [true]]);
  one.next = READY;
  // The look at 30 seconds found no file and set the next one 250 ms later. That one starts the
  // song.
  await vi.advanceTimersByTimeAsync(250);
  // The start that succeeded has disarmed the show, so neither this call nor the minute after it
  // starts anything.
  one.advance.changed();
  await vi.advanceTimersByTimeAsync(60_000);
  expect([one.started, one.told]).toEqual([['r1'], [true, false]]);
});

test('what the host does meanwhile ends a start under way, and its answer is nobody’s concern', async () => {
  const { promise, resolve } = Promise.withResolvers<HostActionResult>();
  const one = trial({});
  one.answer = promise;
  one.advance.arm();
  await vi.advanceTimersByTimeAsync(0);
  expect(one.isCurrent()).toBe(true);
  one.next = { ...READY, requestId: 'r2' };
  expect(one.isCurrent()).toBe(false);
  one.next = READY;
  one.advance.cancel();
  expect(one.isCurrent()).toBe(false);
  // `cancel` has raised the revision, so this late failure only leads to `changed`, which finds
  // the show over and returns without a report.
  resolve({ ok: false, error: 'Playback was cancelled.' });
  await vi.runAllTimersAsync();
  expect(one.reports).toEqual([]);
});

test('an obstacle that shows only while the song starts is what the host reads', async () => {
  const { promise, resolve } = Promise.withResolvers<HostActionResult>();
  const one = trial({});
  one.answer = promise;
  one.advance.arm();
  await vi.advanceTimersByTimeAsync(0);
  // The answer below only says that the start was broken off. Since the song is no longer ready by
  // then, the show looks again at once, meets this error and reports it instead.
  one.next = { ...READY, ready: false, error: 'Sign in to KaraFun.' };
  resolve({ ok: false, error: 'Playback was cancelled.' });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(one.reports).toEqual([['Sign in to KaraFun.', false]]);
});

test('a Play that the host presses meanwhile comes first, and the start under way is made good after it', async () => {
  const { promise, resolve } = Promise.withResolvers<HostActionResult>();
  const one = trial({});
  one.answer = promise;
  one.advance.arm();
  await vi.advanceTimersByTimeAsync(0);
  one.advance.hold();
  expect(one.isCurrent()).toBe(false);
  one.advance.release();
  // The check has seen the hold and stays false after the release: a start that was broken off
  // once is never taken up again.
  expect(one.isCurrent()).toBe(false);
  one.answer = Promise.resolve({ ok: true });
  // Until this answer comes, `release` can't start anything, because a start is still under way.
  // The answer itself isn't reported, as that start was broken off; it leads to the second one.
  resolve({ ok: false, error: 'Playback was cancelled.' });
  await vi.runAllTimersAsync();
  expect({ started: one.started, reports: one.reports }).toEqual({ started: ['r1', 'r1'], reports: [] });
});

test('a start under way that never met the host’s Play goes on', async () => {
  const one = trial({});
  one.answer = Promise.withResolvers<HostActionResult>().promise;
  one.advance.arm();
  await vi.advanceTimersByTimeAsync(0);
  // A hold leaves its mark on a start only when `isCurrent` is asked during it, and nobody asks
  // between these two calls.
  one.advance.hold();
  one.advance.release();
  expect(one.isCurrent()).toBe(true);
});

test('a Play that is refused while another one still waits starts nothing', async () => {
  const one = trial({ ready: false });
  one.advance.arm();
  // Holds are counted, so two of them need two releases. The timer that `arm` has set still fires
  // after 250 ms, but does nothing and sets no other, so the last release has to get the show
  // going again.
  one.advance.hold();
  one.advance.hold();
  one.next = READY;
  one.advance.release();
  await vi.advanceTimersByTimeAsync(1000);
  expect(one.started).toEqual([]);
  one.advance.release();
  await vi.runAllTimersAsync();
  expect(one.started).toEqual(['r1']);
});

test('what passes soon is waited for', async () => {
  const one = trial({});
  // Null is no failure: nothing is reported, there is no rest of five seconds, and the show just
  // looks again.
  one.answer = Promise.resolve(null);
  one.advance.arm();
  await vi.advanceTimersByTimeAsync(0);
  one.next = { ...READY, ready: false };
  one.answer = Promise.resolve({ ok: true });
  await vi.advanceTimersByTimeAsync(1000);
  one.next = READY;
  await vi.runAllTimersAsync();
  expect({ started: one.started, reports: one.reports }).toEqual({ started: ['r1', 'r1'], reports: [] });
});

test('an end that comes while a start still waits is followed after it', async () => {
  const { promise, resolve } = Promise.withResolvers<HostActionResult>();
  const one = trial({});
  one.answer = promise;
  one.advance.arm();
  await vi.advanceTimersByTimeAsync(0);
  one.next = { ...READY, requestId: 'r2' };
  // Arming anew raises the revision. Otherwise the success of r1 would disarm the show, and r2
  // would never be called.
  one.advance.arm();
  resolve({ ok: true });
  one.answer = Promise.resolve({ ok: true });
  await vi.runAllTimersAsync();
  expect(one.started).toEqual(['r1', 'r2']);
});

test('what only the host can put right is told once, and then he has the next word', async () => {
  const one = trial({ error: 'Relink it.' });
  one.advance.arm();
  await vi.advanceTimersByTimeAsync(60_000);
  // The show remembers the version it has asked for, and while that one has an error each look
  // ends before the report.
  one.advance.changed();
  await vi.advanceTimersByTimeAsync(60_000);
  expect({ started: one.started, reports: one.reports }).toEqual({ started: [], reports: [['Relink it.', false]] });
});

test('what isn’t the song’s fault is told once and tried again every five seconds, whatever happens meanwhile', async () => {
  const one = trial({});
  one.answer = Promise.resolve({ ok: false, error: 'The disk is full.' });
  one.advance.arm();
  // The starts come at about 0, 5 and 10 seconds, which makes three within these twelve. `changed`
  // sets the timer anew each second, but only for what is left of the rest, so it neither shortens
  // nor prolongs it.
  for (let second = 0; second < 12; second += 1) {
    await vi.advanceTimersByTimeAsync(1000);
    one.advance.changed();
  }
  expect([one.started.length, one.advance.armed, one.advance.rests]).toEqual([3, true, true]);
  // A failure with the same sentence as the last one is reported as null, which is dropped here.
  expect(one.reports.flatMap(([message]) => message ?? [])).toEqual(['The disk is full.']);
  one.answer = Promise.resolve({ ok: true });
  await vi.advanceTimersByTimeAsync(60_000);
  expect([one.started.length, one.advance.armed]).toEqual([4, false]);
});

test('the host’s Stop ends that, too', async () => {
  const one = trial({});
  one.answer = Promise.resolve({ ok: false, error: 'The disk is full.' });
  one.advance.arm();
  await vi.advanceTimersByTimeAsync(0);
  // Clears the timer of the rest, which would bring the second start after five seconds.
  one.advance.cancel();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(one.started).toHaveLength(1);
});

test('the song that the host was asked for waits for him until somebody else can sing, and he is asked once', async () => {
  const one = trial({ error: 'Relink it.' });
  one.advance.arm();
  await vi.advanceTimersByTimeAsync(1000);
  // The song could start now, but the host was asked to press Play for it, and nobody else can
  // sing.
  one.next = READY;
  await vi.advanceTimersByTimeAsync(60_000);
  expect([one.started, one.advance.armed]).toEqual([[], false]);
  one.canOthersSing = true;
  one.next = { ...READY, ready: false, error: 'Relink it.' };
  await vi.advanceTimersByTimeAsync(1000);
  one.next = { ...READY, requestId: 'r2', versionId: 'v2' };
  // Another version is next, so the wait for the host ends. Without this call the show would
  // notice only at its next look, which comes every five seconds.
  one.advance.changed();
  await vi.advanceTimersByTimeAsync(1000);
  expect({ started: one.started, reports: one.reports }).toEqual({ started: ['r2'], reports: [['Relink it.', false]] });
});

test.each([
  ['The drive doesn’t answer.', ['r1']],
  ['Sign in, then press Play.', []],
])('a song that the host has pressed Play for already begins once it can: "%s"', async (error, started) => {
  const one = trial({ error });
  // The Play pressed before still counts once the error is gone, unless the error itself asks for
  // a new one, as the second sentence does.
  one.advance.arm('v1');
  await vi.advanceTimersByTimeAsync(60_000);
  one.next = READY;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(one.started).toEqual(started);
});

test('the song that the host was asked for no longer waits for him once somebody else was called, who didn’t sing', async () => {
  const one = trial({ error: 'Relink it.' });
  one.advance.arm();
  await vi.advanceTimersByTimeAsync(1000);
  one.answer = Promise.resolve(null);
  one.next = { ...READY, requestId: 'r2', versionId: 'v2' };
  // Calling v2 drops the memory of v1. So r1 can start below although `canOthersSing` still says
  // no.
  one.advance.changed();
  await vi.advanceTimersByTimeAsync(0);
  one.answer = Promise.resolve({ ok: true });
  one.next = READY;
  one.advance.changed();
  await vi.advanceTimersByTimeAsync(1000);
  expect(one.started).toEqual(['r2', 'r1']);
});

test.each<Partial<NextSong>>([{ error: 'Relink it.' }, { requestId: null, ready: false }])(
  'a long queue in which nobody can sing is looked through only now and then: %j',
  async (next) => {
    const one = trial(next);
    one.advance.arm();
    await vi.advanceTimersByTimeAsync(1000);
    one.looks = 0;
    await vi.advanceTimersByTimeAsync(60_000);
    expect(one.looks).toBeGreaterThan(0);
    // A look comes every 5 seconds and reads the song twice, in `advance` and in `changed`: 12 × 2
    // = 24 in a minute. At 250 ms it would be 480.
    expect(one.looks).toBeLessThan(30);
  },
);

// The two cases end at different points: `arm` returns before arming when the show isn't enabled,
// while a playing song is met only in `changed`, which cancels.
test.each([{ enabled: false }, { playing: true }])('nothing starts with %j', async (next) => {
  const one = trial(next);
  one.advance.arm();
  await vi.runAllTimersAsync();
  expect(one.started).toEqual([]);
});
