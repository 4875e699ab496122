/*
 * Drives shows through commands and checks the order in which orderedFuture returns the waiting
 * requests, along with the round, order and status that commands leave on them. Singers have
 * one-letter ids, and the first letter of a request id names its singer. Each test builds its own
 * show, but within a test the state grows from step to step, so the steps can't be swapped.
 */
import { expect, test } from 'vitest';
import { addSinger, addSong, type DrivenShow, drivenShow, request } from '../../../test/fixtures/driven-show.ts';
import type { ShowCommand } from './commands.ts';
import { orderedFuture } from './ordered-future.ts';
import type { QueueRequest } from './state.ts';

function showOf(singers: string): DrivenShow {
  const show = drivenShow();
  show.play(...[...singers].map(addSinger), addSong('solo'), addSong('duet', { isDuet: true }));
  return show;
}

/** Requests named by singer and number: "a1 b1 a2". */
function ask(show: DrivenShow, names: string): void {
  // "a1 b1" becomes two requests in this order, by singers a and b, both for the song solo.
  show.play(...names.split(' ').map((name) => request(name, name.charAt(0), 'solo')));
}

function queue(show: DrivenShow, mode: 'singer' | 'fifo' = 'singer'): string {
  return orderedFuture(show.state, mode, show.nowMs)
    .map(({ id }) => id)
    .join(' ');
}

/**
 * Stage names no request, so the first eligible one is sung. Start and complete must carry the
 * same generation id, and a test needs a new id for each song.
 */
function sing(show: DrivenShow, generationId: string): void {
  show.play({ type: 'stage' }, { type: 'start', generationId }, { type: 'complete', generationId });
}

function find(show: DrivenShow, id: string): QueueRequest | undefined {
  return show.state.requests.find((found) => found.id === id);
}

test('each round is sung in the order in which its singers came', () => {
  const show = showOf('abcd');
  ask(show, 'a1 a2 b1 c1 c2 b2');
  // a2 was asked for before b1 but is the second song of a, so it waits for round two. There b2
  // comes before c2, although c2 was entered earlier, because b came before c in round one.
  expect(queue(show)).toBe('a1 b1 c1 a2 b2 c2');
  expect(queue(show, 'fifo')).toBe('a1 a2 b1 c1 c2 b2');
  sing(show, 'g1');
  ask(show, 'd1');
  // b1 and c1 still wait in round one, so d1 joins that round behind them.
  expect(queue(show)).toBe('b1 c1 d1 a2 b2 c2');
});

test('who comes after the last turn of a round has begun sings in the next one', () => {
  const show = showOf('abcd');
  ask(show, 'a1 b1 a2 b2');
  sing(show, 'g1');
  sing(show, 'g2');
  ask(show, 'd1');
  // With a1 and b1 sung, the last turn of round one has begun. d1 therefore gets round two, behind
  // a2 and b2.
  expect(queue(show)).toBe('a2 b2 d1');
  expect(find(show, 'd1')?.round).toBe(2);
  sing(show, 'g3');
  ask(show, 'c1');
  // a2 has been sung, but b2 and d1 still wait in round two, so c1 can join it.
  expect(find(show, 'c1')?.round).toBe(2);
});

test('a withdrawn first request gives its place to the next', () => {
  const show = showOf('abc');
  ask(show, 'a1 b1 a2 c1');
  show.play({ type: 'removeRequest', requestId: 'a1' });
  expect(queue(show)).toBe('b1 c1 a2');
});

test('those who are away wait at the end, the soonest back first, held ones last', () => {
  const show = showOf('abcd');
  ask(show, 'a1 b1 c1 d1');
  show.play(
    { type: 'holdSinger', singerId: 'a' },
    { type: 'setSingerAvailability', singerId: 'b', minutes: 9 },
    { type: 'setSingerAvailability', singerId: 'c', minutes: 3 },
  );
  // Only d is free. c is back in 3 minutes, b in 9, and the hold on a has no end.
  expect(queue(show)).toBe('d1 c1 b1 a1');
  // c1 is accepted and named outright, yet the absence of c keeps it from being staged.
  expect(show.send({ type: 'stage', requestId: 'c1' })).toMatchObject({ message: 'No eligible accepted request' });
  // Only the clock passed to orderedFuture moves, not the state. At exactly 3 minutes c counts as
  // back and regains the place before d1; at 2 minutes c is still away. a1 stays last throughout.
  for (const [minutes, order] of [
    [3, 'c1 d1 b1 a1'],
    [2, 'd1 c1 b1 a1'],
    [9, 'b1 c1 d1 a1'],
  ] as const) {
    expect(
      orderedFuture(show.state, 'singer', show.nowMs + minutes * 60_000)
        .map(({ id }) => id)
        .join(' '),
    ).toBe(order);
  }
});

test('the host’s own order', () => {
  const show = showOf('abcd');
  ask(show, 'a1 b1 c1');
  // Each step holds a command, the queue after it and the staged request after it. Moving c1 to
  // the end leaves b1 first and therefore staged; moving a1 before b1 releases b1. Promoting d1
  // releases c1, which falls back to its place in the manual order.
  const steps: readonly (readonly [ShowCommand, string, string | null])[] = [
    [{ type: 'moveRequest', requestId: 'c1', beforeRequestId: 'a1' }, 'c1 a1 b1', null],
    [{ type: 'promoteRequest', requestId: 'b1' }, 'b1 c1 a1', null],
    [{ type: 'stage' }, 'b1 c1 a1', 'b1'],
    [{ type: 'moveRequest', requestId: 'c1', beforeRequestId: null }, 'b1 a1 c1', 'b1'],
    [{ type: 'moveRequest', requestId: 'a1', beforeRequestId: 'b1' }, 'a1 b1 c1', null],
    [request('d1', 'd', 'solo'), 'a1 b1 c1 d1', null],
    [{ type: 'stage', requestId: 'c1' }, 'c1 a1 b1 d1', 'c1'],
    [{ type: 'promoteRequest', requestId: 'd1' }, 'd1 a1 b1 c1', null],
    [{ type: 'resetQueueOrder' }, 'a1 b1 c1 d1', null],
  ];
  for (const [command, order, staged] of steps) {
    show.play(command);
    // The command serves as the failure message, since all steps share these two lines.
    expect([queue(show), show.state.stagedRequestId], JSON.stringify(command)).toEqual([order, staged]);
  }
});

test('the song that plays stays first in the host’s order when it is stopped', () => {
  const show = showOf('abc');
  ask(show, 'a1 b1 c1');
  show.play({ type: 'stage' }, { type: 'start', generationId: 'g' });
  show.play({ type: 'moveRequest', requestId: 'c1', beforeRequestId: 'b1' });
  // While a1 plays, the queue is b1 c1. The move turns it into c1 b1, and the playing a1 is put in
  // front.
  expect(show.state.manualQueueOrder).toEqual(['a1', 'c1', 'b1']);
  show.play({ type: 'stop' });
  expect(queue(show)).toBe('a1 c1 b1');
  show.play({ type: 'removeRequest', requestId: 'c1' });
  expect(show.state.manualQueueOrder).toEqual(['a1', 'b1']);
});

test('a request waits for approval without a turn, and counts towards the limit', () => {
  const show = showOf('a');
  show.settings = { autoApprove: false };
  ask(show, 'a1 a2 a3');
  // Round and order are given on approval, so a pending request has neither.
  expect(find(show, 'a1')).toMatchObject({ status: 'pending', round: null, order: null });
  // None of the three is approved yet, and still they fill the limit.
  expect(show.send(request('a4', 'a', 'solo'))).toMatchObject({
    message: 'This singer already has 3 upcoming requests. Please wait for a turn or remove a request.',
  });
  show.play({ type: 'accept', requestId: 'a2' });
  // a2 is approved first and takes the first turn, although a1 was asked for earlier.
  expect(find(show, 'a2')).toMatchObject({ status: 'accepted', round: 1, order: 1 });
  show.settings = { maxFutureRequestsPerSinger: 0 };
  ask(show, 'a4');
});

test('a staged request that another singer takes over stays next, with a turn of that singer', () => {
  const show = showOf('ab');
  ask(show, 'a1 b1');
  show.play(
    { type: 'stage' },
    { type: 'editRequest', requestId: 'a1', singerId: 'b', versionId: 'duet', coSingerId: 'a' },
  );
  // b already has b1 in round one, so the request moves to round two. Its order is 3, after the 1
  // and 2 that a1 and b1 got at first. The status stays staged.
  expect(find(show, 'a1')).toEqual({
    id: 'a1',
    singerId: 'b',
    coSingerId: 'a',
    versionId: 'duet',
    status: 'staged',
    round: 2,
    order: 3,
  });
  // Leaving out coSingerId keeps the partner, while null below removes it. The singer doesn't
  // change in either edit, so the turn stays as it was.
  show.play({ type: 'editRequest', requestId: 'a1', singerId: 'b', versionId: 'duet' });
  expect(find(show, 'a1')?.coSingerId).toBe('a');
  show.play({ type: 'editRequest', requestId: 'a1', singerId: 'b', versionId: 'solo', coSingerId: null });
  expect(find(show, 'a1')).toMatchObject({ coSingerId: null, round: 2, order: 3 });
});

test('an exact local recording takes the place of a stream only where it fits', () => {
  const show = showOf('ab');
  show.play(addSong('stream', { isDuet: true, source: { provider: 'youtube', videoId: 'abcdefghijk' } }));
  show.localRecordingFor = (version) => (version.id === 'stream' ? 'solo' : null);
  show.play(request('one', 'a', 'stream'), request('two', 'a', 'stream', 'b'));
  // The first request is for one singer and gets the local solo. The second has a partner, and
  // solo isn't marked as a duet, so the stream stays.
  expect(show.state.requests.map(({ versionId }) => versionId)).toEqual(['solo', 'stream']);
  // The blacklist now covers the local recording, so the next request keeps the stream instead of
  // being refused.
  show.settings = { autoApprove: true, songBlacklist: [{ artist: 'The Band', title: 'Song solo' }] };
  show.play(request('three', 'b', 'stream'));
  expect(find(show, 'three')?.versionId).toBe('stream');
});
