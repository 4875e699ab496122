/*
 * Checks when Play is allowed, what a press of the Play or Pause button means, and where a jump
 * ends. Each test starts a host of its own, gives it a show and answers its bridge calls. The
 * answers to playPause note their argument: true asks for Play, false for Pause. Several cases
 * turn on how soon a press follows a change, so the clocks are moved by hand and must be put back
 * before the test ends.
 */
import { expect, test, vi } from 'vitest';
import { playback } from '../../../../src/bridges/playback.ts';
import { type HostActionResult, show } from '../../../../src/bridges/show.ts';
import { smallShow } from '../../../../test/host-page/small-show.ts';
import { startHost } from '../host/host.fixture.ts';
import { followShow } from '../show/follow-show.ts';
import { canPlay } from './can-play.ts';
import { seekBy, togglePlayback } from './playback-actions.ts';

/**
 * Nothing plays, but the requests of the small show are still there.
 */
const IDLE = { ...smallShow(), playback: null };
/**
 * The same silent show with request-1 staged, so that the policy can be tried on what comes next.
 */
const STAGED = {
  ...IDLE,
  stagedRequestId: 'request-1',
  requests: IDLE.requests.map((request) =>
    request.id === 'request-1' ? { ...request, status: 'staged' as const } : request,
  ),
};

// The columns are the case, the show held, further state that is changed with it, and whether Play
// is allowed.
test.each([
  ['a song plays, whatever the pause', { ...smallShow(), nextStartAtMs: 99_000 }, {}, true],
  ['someone waits', IDLE, {}, true],
  ['the pause has not run out', { ...IDLE, nextStartAtMs: 99_000 }, {}, false],
  ['nobody waits', { ...IDLE, requests: [] }, {}, false],
  [
    'what is next is not allowed',
    { ...STAGED, policy: { ...IDLE.policy, excludeVersionIds: ['version-1'] } },
    {},
    false,
  ],
  ['an action runs', IDLE, { actionsRunning: 1 }, false],
  ['Play was pressed already', IDLE, { playPauseRunning: true }, false],
  ['before the show has come', null, {}, false],
])('Play when %s', (_, held, flags, expected) => {
  const { state } = startHost();
  // At 1000 a nextStartAtMs of 99000 is still far ahead, so the pause counts as running. The flags
  // come last and can override what stands before them.
  state.change({ show: held, now: 1000, ...flags });
  expect(canPlay(state.current)).toBe(expected);
});

test('Play pressed twice asks once', async () => {
  // The refusal is marked as preparing, which is why the notice expected below has the tone info
  // and not error.
  const playPause = vi.fn(async () => ({ ok: false, error: 'Preparing.', preparing: true }) as const);
  const host = startHost();
  host.answer(playback.playPause, playPause);
  // Both calls start before either is answered. The first sets playPauseRunning before it waits,
  // so the second returns at once.
  await Promise.all([togglePlayback(host), togglePlayback(host)]);
  expect(playPause).toHaveBeenCalledOnce();
  expect(host.state.current.notice).toEqual({ message: 'Preparing.', tone: 'info' });
  expect(host.state.current.playPauseRunning).toBe(false);
});

test('Pause, pressed just after another host was quicker, is still Pause; after the own one it is Play', async () => {
  const host = startHost();
  const SUNG = smallShow();
  const paused = { ...SUNG, playback: SUNG.playback && { ...SUNG.playback, status: 'paused' as const } };
  const asked: unknown[] = [];
  host.answer(playback.playPause, (meansPlay) => {
    asked.push(meansPlay);
    // The changed show arrives before the answer does, while the host's own press is still open.
    host.push(show.subscribe, meansPlay ? SUNG : paused);
    return { ok: true } as const;
  });
  host.answer(show.getState, () => SUNG);
  await followShow(host);
  await togglePlayback(host);
  await togglePlayback(host);
  // The second press follows at once and still means Play, because the pause was the host's own.
  expect(asked).toEqual([false, true]);
  // Nobody pressed here, so this pause counts as another host's. The press right after it still
  // means Pause.
  host.push(show.subscribe, paused);
  await togglePlayback(host);
  // One second is more than the 800 ms for which the old label counts, so the same button now
  // means Play.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000);
  await togglePlayback(host);
  vi.restoreAllMocks();
  expect(asked).toEqual([false, true, false, true]);
});

// The wait ends at 5000 ms, and for 2000 ms from then a press still means Play. So 6500 falls
// inside that time, while 1000 lies before it and 7500 after it.
test.each([
  ['while the pause still runs, and another song was started meanwhile, is Pause', 1_000, false],
  ['as the pause ends, and the next song has begun by itself, pauses nobody', 6_500, true],
  ['a moment later is Pause', 7_500, false],
])('a Play that was told to wait for 5 seconds, pressed again %s', async (_, after, isPlay) => {
  const host = startHost();
  const asked: unknown[] = [];
  host.answer(playback.playPause, (meansPlay): HostActionResult => {
    asked.push(meansPlay);
    return { ok: false, error: 'Wait 5 seconds.', passesAtMs: Date.now() + 5_000 };
  });
  // Set before the first press, so that the end of the wait and the time of the second press are
  // read from the same clock.
  vi.useFakeTimers();
  host.state.change({ show: IDLE });
  await togglePlayback(host);
  host.state.change({ show: smallShow() });
  vi.advanceTimersByTime(after);
  await togglePlayback(host);
  vi.useRealTimers();
  expect(asked).toEqual([true, isPlay]);
});

// The columns are the case, whether songs follow by themselves, whether this host starts the song,
// and what the presses ask for. The middle row has one entry more because starting the song is
// itself a press.
test.each([
  ['the next song has begun by itself', true, false, [true, false]],
  ['the host has started a song', true, true, [true, false, false]],
  ['another host has started one, and none was to begin by itself', false, false, [false, false]],
])('Play or Pause just after %s, and a second later', async (_, advances, isOwn, expected) => {
  const host = startHost();
  const asked: unknown[] = [];
  host.answer(playback.playPause, (meansPlay) => {
    asked.push(meansPlay);
    if (meansPlay) host.push(show.subscribe, smallShow());
    return { ok: true } as const;
  });
  host.answer(show.getState, () => IDLE);
  await followShow(host);
  // It has to be set before the song arrives, since it tells a song that began by itself from one
  // that somebody started.
  host.state.change({ advances });
  if (isOwn) await togglePlayback(host);
  else host.push(show.subscribe, smallShow());
  host.state.change({ advances: false });
  await togglePlayback(host);
  // By now the label has been readable for longer than 800 ms, so the last press means Pause in
  // each row.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 1000);
  await togglePlayback(host);
  vi.restoreAllMocks();
  expect(asked).toEqual(expected);
});

// 235 + 10 would pass the end and is cut to 240 - 0.001; 4 - 10 is raised to 0; 60 + 10 stays as
// it is.
test.each([
  [10, 235, 239.999],
  [-10, 4, 0],
  [10, 60, 70],
])('a jump by %i s from %i s ends at %d s', async (seconds, position, expected) => {
  const seek = vi.fn(async () => ({ ok: true }) as const);
  // seekBy refuses without a generation, when the song isn't seekable, or during another seek, so
  // all three are set to let it through.
  const timeline = { generation: 'song', position, duration: 240, seekable: true, seeking: false };
  const host = startHost();
  host.answer(playback.getTimeline, () => timeline);
  host.answer(playback.seek, seek);
  await seekBy(host, seconds);
  expect(seek).toHaveBeenCalledWith({ generation: 'song', position: expected });
});
