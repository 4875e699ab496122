/*
 * Runs followShow and followShowClock against a host fixture and checks what ends up in its state
 * record. Each test sets the answer to getState or changes the record by hand, pushes further
 * shows through the subscription, and then reads the current show, notice or clock. Together they
 * pin down the revision order, which notices outlive a playback change, and when the clock's
 * timers come to an end.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { DRIVE_HANGS } from '../../../../src/bridges/playback.ts';
import { show } from '../../../../src/bridges/show.ts';
import { createInitialState } from '../../../../src/domain/show/initial-state.ts';
import { type ShowState, SINGER_ON_HOLD } from '../../../../src/domain/show/state.ts';
import { smallShow } from '../../../../test/host-page/small-show.ts';
import { startHost } from '../host/host.fixture.ts';
import { followShow } from './follow-show.ts';
import { followShowClock } from './show-clock.ts';

const SHOW = createInitialState('show', 'epoch');

afterEach(() => void vi.useRealTimers());

test('an older show never replaces a newer one, one of the same revision does', async () => {
  const host = startHost();
  host.answer(show.getState, () => ({ ...SHOW, revision: 11 }));
  const answered = followShow(host);
  // The push goes out before the answer is awaited, so revision 12 is already held when the answer
  // with revision 11 is taken, and that one has to be dropped.
  host.push(show.subscribe, { ...SHOW, revision: 12 });
  await answered;
  expect(host.state.current.show?.revision).toBe(12);
  const republished = { ...SHOW, revision: 12 };
  host.push(show.subscribe, republished);
  // Both shows have the same content and revision, so only a comparison by identity can tell that
  // the second one has really been taken.
  expect(host.state.current.show).toBe(republished);
});

test.each([
  ['The song could not be read. Check the drive, then press Play to retry.', false],
  ['Preparing the video. Press Play when it’s ready.', false],
  ['The song could not be imported.', true],
])('once a song plays, whoever has started it, "%s" still stands: %s', async (message, stands) => {
  const host = startHost();
  const plays = smallShow();
  host.answer(show.getState, () => ({ ...plays, playback: null }));
  await followShow(host);
  host.notices.show(message, 'error');
  // A push in which nothing plays must leave every one of these messages alone. Only the next
  // push, which brings playback, may dismiss those that ask for Play.
  host.push(show.subscribe, { ...plays, playback: null });
  expect(host.state.current.notice?.message).toBe(message);
  host.push(show.subscribe, plays);
  expect(host.state.current.notice !== null).toBe(stands);
});

test.each<[string, wasPaused: boolean, reasons: readonly string[], plays: ShowState, stands: boolean]>([
  ['while somebody else sings', false, [DRIVE_HANGS], smallShow(), true],
  ['once it does', false, [DRIVE_HANGS, 'Another reason.'], smallShow(), false],
  ['once the paused song on it goes on', true, [], smallShow(), false],
  ['once that song is stopped', true, [], { ...smallShow(), playback: null }, false],
])('that a drive doesn’t answer stands %s: %s', async (_, wasPaused, reasons, plays, stands) => {
  const host = startHost();
  const { playback } = smallShow();
  const paused = playback && ({ ...playback, status: 'paused' } as const);
  host.answer(show.getState, () => ({ ...plays, playback: wasPaused ? paused : null }));
  await followShow(host);
  const tell = (failure: string) =>
    host.state.change({ comingSongs: { 'version-2': { phase: 'failed', received: 0, total: null, failure } } });
  // The first reason is in the record before the notice is shown. The rows about a paused song
  // give no reason at all, so there the notice can only go through the change of playback, not
  // through a song that stops hanging.
  reasons.slice(0, 1).forEach(tell);
  host.notices.show(DRIVE_HANGS, 'error');
  host.push(show.subscribe, plays);
  // A second reason overwrites the failure under the same key, so no song hangs any longer. That
  // change, and not the push before it, clears the notice in the second row.
  reasons.slice(1).forEach(tell);
  expect(host.state.current.notice !== null).toBe(stands);
});

test('the clock moves until the last singer is back, and not at all for one on hold', () => {
  vi.useFakeTimers({ now: 1_000_000 });
  const { state } = startHost();
  const end = followShowClock(state);
  const singers = [
    { id: 'held', name: 'Mo', unavailableUntilMs: SINGER_ON_HOLD },
    { id: 'away', name: 'Ida', unavailableUntilMs: 1_060_100 },
  ];
  state.change({ show: { ...SHOW, singers } });
  vi.advanceTimersByTime(30_000);
  expect(state.current.now).toBe(1_030_000);
  vi.advanceTimersByTime(60_000);
  // Ninety seconds have gone by, yet the clock stands at 1,060,250, which is 150 ms after Ida's
  // return at 1,060,100. It didn't run on to 1,090,000, and Mo, who is still on hold, keeps no
  // timer alive.
  expect(state.current.now).toBe(1_060_250);
  expect(vi.getTimerCount()).toBe(0);
  end();
});
