/*
 * Plays whole sequences of commands on a driven show and checks who sings, which requests wait and
 * which round is open. Most tests begin with the same small queue of two requests for one song, by
 * ann and bob, while cat has none. They cover the pause interval, refused starts, songs played at
 * once, and the way that absence, lost files and stopping affect the rounds. Time moves only when
 * a test changes `nowMs`.
 */
import { expect, test } from 'vitest';
import { addSinger, addSong, type DrivenShow, drivenShow, request } from '../../../test/fixtures/driven-show.ts';
import { orderedFuture } from './ordered-future.ts';

/**
 * The clock starts at 10,000 and the pause lasts 20 seconds; the tests' times follow from these
 * two.
 */
function showWithQueue(): DrivenShow {
  const show = drivenShow();
  show.nowMs = 10_000;
  show.settings = { autoApprove: true, pauseIntervalSeconds: 20 };
  show.play(
    ...['ann', 'bob', 'cat'].map(addSinger),
    addSong('solo'),
    addSong('other'),
    request('a', 'ann', 'solo'),
    request('b', 'bob', 'solo'),
  );
  return show;
}

function statuses(show: DrivenShow): Record<string, string> {
  return Object.fromEntries(show.state.requests.map(({ id, status }) => [id, status]));
}

test('the next song waits for the pause interval', () => {
  const show = showWithQueue();
  show.play({ type: 'stage' }, { type: 'start', generationId: 'g1' }, { type: 'complete', generationId: 'g1' });
  show.play({ type: 'stage' });
  // The song was completed at 10,000, so the next may start at 30,000. It is 25,800 now, and the
  // 4.2 seconds left are reported as 5.
  show.nowMs += 15_800;
  expect(show.send({ type: 'start', generationId: 'g2' })).toMatchObject({
    code: 'PAUSE_INTERVAL',
    message: 'Wait 5 seconds before starting the next song.',
  });
  // Exactly 30,000: the pause is over, so the refusal that follows is due to the used id alone.
  show.nowMs += 4_200;
  expect(show.send({ type: 'start', generationId: 'g1' })).toMatchObject({
    message: 'Playback generation must be new',
  });
  show.play({ type: 'start', generationId: 'g2' });
  expect(statuses(show)).toEqual({ a: 'completed', b: 'playing' });
});

test('a start is refused when the staged song got a singer who is away, or was forbidden', () => {
  const show = showWithQueue();
  const policy = { ageRestricted: false, includeVersionIds: null, excludeVersionIds: ['solo'] };
  // The song is staged before it is forbidden, so the refusal has to come from the start.
  show.play({ type: 'stage' }, { type: 'setPolicy', policy });
  expect(show.send({ type: 'start', generationId: 'g' })).toMatchObject({ code: 'NOT_AVAILABLE' });
  show.play({ type: 'setPolicy', policy: { ...policy, excludeVersionIds: [] } });
  // Cat is already on hold when the staged request is handed over, and the request stays staged.
  show.play(
    { type: 'holdSinger', singerId: 'cat' },
    { type: 'editRequest', requestId: 'a', singerId: 'cat', versionId: 'solo' },
  );
  expect(show.send({ type: 'start', generationId: 'g' })).toMatchObject({
    code: 'UNAVAILABLE',
    message: 'A singer is unavailable; wait until they return or change the queue',
  });
  show.play({ type: 'setSingerAvailability', singerId: 'cat', minutes: 0 });
  // The song is forbidden while it is paused, which must block resuming.
  show.play({ type: 'start', generationId: 'g' }, { type: 'pause' }, { type: 'setPolicy', policy });
  expect(show.send({ type: 'resume' })).toMatchObject({ code: 'NOT_AVAILABLE' });
  // Skipping doesn't ask whether the song is allowed, so the show isn't stuck with it.
  show.play({ type: 'skip', generationId: 'g', confirmed: true });
  expect(statuses(show).a).toBe('skipped');
});

test('playing a song at once puts the current and the next one back into the queue', () => {
  const show = showWithQueue();
  // Now 'a' is playing and 'b' is staged, so both have something to lose.
  show.play({ type: 'stage' }, { type: 'start', generationId: 'g1' }, { type: 'stage' });
  const before = show.state.requests;
  show.play({ type: 'playNow', requestId: 'now', versionId: 'other', generationId: 'g2' });
  expect(statuses(show)).toEqual({ a: 'accepted', b: 'accepted', now: 'playing' });
  // Apart from its status the interrupted request is the same as before; round and order are kept.
  expect(show.state.requests[0]).toEqual({ ...before[0], status: 'accepted' });
  expect(show.state).toMatchObject({
    stagedRequestId: null,
    nextStartAtMs: 0,
    playback: { requestId: 'now', generationId: 'g2', status: 'playing' },
    usedGenerationIds: ['g1', 'g2'],
  });

  // Completing 'g2' starts a new pause, which playing at once ignores.
  show.play({ type: 'complete', generationId: 'g2' }, request('unassigned', null, 'other'));
  show.play({ type: 'playNow', requestId: 'new', versionId: 'other', generationId: 'g3' });
  expect(statuses(show)).toMatchObject({ unassigned: 'playing' });
  // The waiting request was played, so no request with the id 'new' was added to the four.
  expect(show.state.requests).toHaveLength(4);

  // The song playing now is the same version, yet it must not be picked as the waiting one: it
  // goes back to the queue and a new request plays.
  show.play({ type: 'playNow', requestId: 'again', versionId: 'other', generationId: 'g4' });
  expect(statuses(show)).toMatchObject({ unassigned: 'accepted', again: 'playing' });
});

// Both cases let ann sing twice while bob, who still has a song in round 1, can't. Five minutes
// away hold the round for him; a hold without an end lets round 2 begin.
test('a round stays open for those who are away, not for those on hold', () => {
  for (const [command, round] of [
    [{ type: 'setSingerAvailability', singerId: 'bob', minutes: 5 }, 1],
    [{ type: 'holdSinger', singerId: 'bob' }, 2],
  ] as const) {
    const show = showWithQueue();
    // Without a pause interval, as the loop starts 'g2' right after 'g1' with the clock standing
    // still.
    show.settings = { autoApprove: true };
    show.play(request('a2', 'ann', 'solo'), command);
    for (const generationId of ['g1', 'g2']) {
      show.play({ type: 'stage' }, { type: 'start', generationId }, { type: 'complete', generationId });
    }
    expect(show.state.currentRound).toBe(round);
  }
});

test('a song that only the host can bring back keeps no round open, and its singer has the missed turn afterwards', () => {
  const show = drivenShow();
  show.play(...['cat', 'ann', 'bob', 'dan'].map(addSinger), addSong('solo'), addSong('lost'));
  show.isLost = (versionId) => versionId === 'lost';
  let songs = 0;
  /** The first who can sing does. */
  const sing = () => {
    songs += 1;
    // Counted up because a generation id can't be used twice.
    const generationId = `song ${songs}`;
    // The order itself takes no account of lost files, so cat's request has to be passed over
    // here.
    const next = orderedFuture(show.state, 'singer').find(({ versionId }) => !show.isLost?.(versionId));
    show.play({ type: 'stage', requestId: next?.id ?? '' }, { type: 'start', generationId });
    show.play({ type: 'complete', generationId });
    return next?.singerId;
  };
  show.play(request('c', 'cat', 'lost'), request('a', 'ann', 'solo'), request('b', 'bob', 'solo'));
  for (const singer of ['ann', 'bob', 'ann', 'bob']) {
    expect(sing()).toBe(singer);
    // The singer asks again after each song, so ann and bob take turns while cat's request stays
    // in the queue.
    show.play(request(`${singer} after ${songs}`, singer, 'solo'));
  }
  show.play(...['d1', 'd2', 'd3'].map((id) => request(id, 'dan', 'solo')));
  // Dan has three songs waiting but gets one turn, after ann and bob.
  expect([sing(), sing(), sing()]).toEqual(['ann', 'bob', 'dan']);
  show.isLost = null;
  // With the file back, cat's song goes before the two that dan has left.
  expect([sing(), sing(), sing()]).toEqual(['cat', 'dan', 'dan']);
});

test('a song that is stopped keeps its turn, and its round is open again', () => {
  const show = showWithQueue();
  // Without 'b' there is only one request left, so starting it begins the final turn.
  show.play({ type: 'removeRequest', requestId: 'b' }, { type: 'stage' }, { type: 'start', generationId: 'g' });
  expect(show.state.finalTurnBegun).toBe(true);
  show.play({ type: 'pause' }, { type: 'stop' }, request('c', 'cat', 'solo'));
  // Cat's request came after the stop and still gets round 1, as the stopped song has opened it
  // again.
  expect(show.state.requests.map(({ status, round }) => [status, round])).toEqual([
    ['accepted', 1],
    ['removed', 1],
    ['accepted', 1],
  ]);
});
