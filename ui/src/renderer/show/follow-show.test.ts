import { afterEach, expect, test, vi } from 'vitest';
import { DRIVE_HANGS } from '../../../../src/bridges/playback.ts';
import type { SongProgress } from '../../../../src/bridges/preparation.ts';
import { show } from '../../../../src/bridges/show.ts';
import { createInitialState } from '../../../../src/domain/show/initial-state.ts';
import { SINGER_ON_HOLD } from '../../../../src/domain/show/state.ts';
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
  host.push(show.subscribe, { ...SHOW, revision: 12 });
  await answered;
  expect(host.state.current.show?.revision).toBe(12);
  const republished = { ...SHOW, revision: 12 };
  host.push(show.subscribe, republished);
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
  host.push(show.subscribe, { ...plays, playback: null });
  expect(host.state.current.notice?.message).toBe(message);
  host.push(show.subscribe, plays);
  expect(host.state.current.notice !== null).toBe(stands);
});

test.each([
  ['once that song goes on', null, false],
  ['while it is still so, and somebody else sings', DRIVE_HANGS, true],
])('that a drive doesn’t answer stands %s: %s', async (_, failure, stands) => {
  const host = startHost();
  const plays = smallShow();
  const paused = { ...plays, playback: plays.playback && { ...plays.playback, status: 'paused' as const } };
  host.answer(show.getState, () => paused);
  await followShow(host);
  const progress: SongProgress = { phase: 'failed', received: 0, total: null, failure };
  host.state.change({ comingSongs: { 'version-2': progress } });
  host.notices.show(DRIVE_HANGS, 'error');
  host.push(show.subscribe, plays);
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
  expect(state.current.now).toBe(1_060_250);
  expect(vi.getTimerCount()).toBe(0);
  end();
});
