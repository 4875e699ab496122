/*
 * Checks the points rules, first by playing commands through a driven show and reading the
 * accounts that result, and in the last two tests by applying events to a bare ledger. The helpers
 * set up a show with two songs and a duet, and sum up a singer as points and credits. Some
 * expected amounts are written as sums, so that the single payments can be told apart.
 */
import { expect, test } from 'vitest';
import {
  addSinger,
  addSong,
  type DrivenShow,
  drivenShow,
  request,
  singerActor,
} from '../../../../test/fixtures/driven-show.ts';
import type { PointsLedger } from '../state.ts';
import type { PointsEvent } from './points-event.ts';
import { applyPointsEvent, newPointsLedger } from './points-ledger.ts';

const ON = { pointsEnabled: true, applauseEnabled: true };

function showOf(...singers: readonly string[]): DrivenShow {
  const show = drivenShow();
  // Nothing was seen in earlier shows, so the first request for a song here earns the 18 points
  // for a song never sung.
  show.history = { songSeenBefore: () => false };
  show.play(...singers.map(addSinger), addSong('solo'), addSong('same'), addSong('duet', { isDuet: true }));
  return show;
}

function account(show: DrivenShow, singerId: string) {
  const { points, credits } = show.state.points?.accounts.find((found) => found.singerId === singerId) ?? {};
  return [points, credits];
}

function perform(show: DrivenShow, generationId: string): void {
  show.play({ type: 'stage' }, { type: 'start', generationId });
}

test('a fresh song earns more, and a song that another sang tonight earns least', () => {
  const show = showOf('ann', 'bob', 'cat');
  show.play(
    { type: 'editVersion', id: 'same', title: 'SONG  Solo', artist: 'the band' },
    request('1', 'ann', 'solo'),
    request('2', 'cat', 'duet', 'bob'),
  );
  // ann gets 12 + 6 + 18 = 36 for a fresh song, cat the same plus 14 for the duet, and bob the 14
  // of a duet partner.
  expect([account(show, 'ann'), account(show, 'bob'), account(show, 'cat')]).toEqual([
    [36, 3],
    [14, 3],
    [50, 3],
  ]);
  perform(show, 'g');
  show.play({ type: 'complete', generationId: 'g' }, request('3', 'bob', 'same'));
  // The edited song has to count as the one ann has just sung, which leaves bob the bare 12. The
  // completed performance brings ann a fourth credit.
  expect(account(show, 'bob')).toEqual([14 + 12, 3]);
  expect(account(show, 'ann')).toEqual([36, 4]);
});

test('applause pays less each time, and more from someone new', () => {
  const show = showOf('ann', 'xia', 'yan', 'zoe');
  show.play(request('1', 'ann', 'solo'));
  perform(show, 'g');
  const received = [];
  for (const actor of [undefined, singerActor('xia'), singerActor('yan'), singerActor('xia')]) {
    const [before = 0] = account(show, 'ann');
    expect(show.send({ type: 'applause' }, actor).ok).toBe(true);
    received.push((account(show, 'ann')[0] ?? 0) - before);
  }
  // By position the four bring 10, 15, 25 and 5; xia and yan add 5 each as new applauders, and
  // xia's second applause adds nothing.
  expect(received).toEqual([10, 20, 30, 5]);
  expect([account(show, 'xia'), account(show, 'yan')]).toEqual([
    [8 + 4, 1],
    [8, 2],
  ]);

  expect(show.send({ type: 'applause' }, singerActor('zoe')).ok).toBe(true);
  // 36 for the request, 65 for the four above, 5 + 5 for a later applause from someone new, and 50
  // because xia, yan and zoe have now all applauded.
  expect(account(show, 'ann')[0]).toBe(36 + 65 + 10 + 50);
  show.play({ type: 'pause' });
  // While the show is paused the applause names no performance: it takes the last credit and the
  // points stay at 12.
  expect(show.send({ type: 'applause' }, singerActor('xia')).ok).toBe(true);
  expect(account(show, 'xia')).toEqual([12, 0]);
  expect(show.send({ type: 'applause' }, singerActor('xia'))).toMatchObject({ message: 'No applause credits remain.' });
});

test('a request that is handed on pays each singer once for what the song was worth', () => {
  const show = showOf('ann', 'bob');
  // There is no singer yet, so no one is paid, but the facts about the song are remembered for
  // those who take it over.
  show.play(request('1', null, 'solo'));
  const assign = (singerId: string | null, versionId = 'solo') =>
    show.play({ type: 'editRequest', requestId: '1', singerId, versionId });
  assign('ann');
  assign('bob');
  // ann already has an award for this request, so taking it back pays nothing.
  assign('ann');
  expect([account(show, 'ann'), account(show, 'bob')]).toEqual([
    [36, 3],
    [36, 3],
  ]);
  // The singer stays and only the song changes, so the 14 for a duet is added, but not a second
  // payment for the song.
  assign('ann', 'duet');
  expect(account(show, 'ann')).toEqual([36 + 14, 3]);
  // Switching the duet off and on makes the song become a duet again; the duet award kept for
  // request 1 stops a second 14.
  show.play(
    { type: 'editVersion', id: 'duet', title: 'Duet', artist: '', isDuet: false },
    { type: 'editVersion', id: 'duet', title: 'Duet', artist: '', isDuet: true },
  );
  expect(account(show, 'ann')).toEqual([36 + 14, 3]);
});

test('a song that becomes a duet pays those who still wait with it', () => {
  const show = showOf('ann', 'bob', 'cat');
  show.play(request('1', 'ann', 'solo'), request('2', 'bob', 'same'), request('3', 'cat', 'solo'));
  // This leaves cat with a withdrawn request for the very song that becomes a duet, which must not
  // be paid.
  show.play({ type: 'removeRequest', requestId: '3' });
  const points = () => ['ann', 'bob', 'cat'].map((singerId) => account(show, singerId)[0] ?? 0);
  const [ann = 0, ...others] = points();
  show.play({ type: 'editVersion', id: 'solo', title: 'Solo', artist: '', isDuet: true });
  expect(points()).toEqual([ann + 14, ...others]);
});

test('with points off, credits and what is known of the songs are still kept, and nothing is paid later', () => {
  const show = showOf('ann', 'bob');
  show.settings = { autoApprove: true, pointsEnabled: false };
  show.play(request('1', 'ann', 'solo'));
  perform(show, 'g');
  expect(show.send({ type: 'applause' }, singerActor('bob')).ok).toBe(true);
  expect(account(show, 'bob')).toEqual([0, 2]);
  expect(show.state.points?.queueFacts).toEqual([{ requestId: '1', everQueuedOrSung: false, sungBy: [] }]);
  show.play({ type: 'stop' });
  show.settings = { autoApprove: true };
  // Taking ann off the request and putting ann back makes an assignQueue event with points on. No
  // award exists, so the receipt of the request made while points were off is what keeps ann at 0.
  for (const singerId of [null, 'ann']) {
    show.play({ type: 'editRequest', requestId: '1', singerId, versionId: 'solo' });
  }
  expect(account(show, 'ann')).toEqual([0, 3]);
});

test('a performance that is interrupted ends without a credit, and one that began before the ledger is entered', () => {
  const show = showOf('ann', 'bob');
  show.play(request('1', 'ann', 'solo'));
  perform(show, 'g1');
  // Dropping the ledger while g1 is running gives a show whose performance began before any
  // ledger.
  const { points, ...older } = show.state;
  const upgraded = drivenShow(older);
  upgraded.play({ type: 'playNow', requestId: '2', versionId: 'duet', generationId: 'g2' });
  expect(upgraded.state.points?.performances).toMatchObject([
    { generationId: 'g1', performers: ['ann'], eligibleListeners: ['bob'], finished: true },
    { generationId: 'g2', performers: [], eligibleListeners: ['ann', 'bob'], finished: false },
  ]);
  // The 36 points went with the old ledger, and the interruption gives no fourth credit.
  expect(account(upgraded, 'ann')).toEqual([0, 3]);
});

test('an event counts once, and its identity only for what it said', () => {
  const suggestion: PointsEvent = { type: 'suggestion', eventId: 'e', singerId: 'ann' };
  const { ledger, applied } = applyPointsEvent(newPointsLedger('show'), suggestion, ON);
  expect(applied).toBe(true);
  expect(ledger).toEqual({
    version: 1,
    showId: 'show',
    accounts: [{ singerId: 'ann', points: 10, credits: 3 }],
    performances: [],
    receipts: [{ id: 'e', event: '{"type":"suggestion","eventId":"e","singerId":"ann"}' }],
  });
  expect(applyPointsEvent(ledger, suggestion, ON)).toEqual({ ledger, applied: false });
  // The id is the same but the text differs, so this is refused and not passed over as a repeat.
  expect(() => applyPointsEvent(ledger, { ...suggestion, singerId: 'bob' }, ON)).toThrow(
    'Points event identity is already in use.',
  );
});

test('refuses events that make no sense', () => {
  const start: PointsEvent = {
    type: 'start',
    eventId: 's',
    generationId: 'g',
    performers: ['ann'],
    participants: ['ann', 'bob'],
  };
  const facts = { type: 'rememberQueue', requestId: 'r', everQueuedOrSung: true, sungBy: [] } as const;
  const queue = { type: 'queue', singerId: 'ann', sungEarlierThisShow: false, everQueuedOrSung: false } as const;
  const ledger = [start, { ...facts, eventId: 'f' }].reduce<PointsLedger>(
    (next, event) => applyPointsEvent(next, event, ON).ledger,
    newPointsLedger('show'),
  );
  // One id can serve all cases, as each starts from the same ledger and a refusal leaves no
  // receipt.
  const eventId = 'new';
  const cases: readonly (readonly [PointsEvent, string])[] = [
    [{ type: 'join', eventId: 'x'.repeat(501), singerId: 'ann' }, 'Invalid points identity.'],
    [{ type: 'join', eventId, singerId: ' ' }, 'Invalid points identity.'],
    [{ ...queue, eventId, coSingerId: 'ann' }, 'Choose a different duet singer.'],
    [{ ...facts, eventId }, 'Queue history already exists.'],
    [{ ...facts, eventId, requestId: 'r2', sungBy: ['ann', 'ann'] }, 'Duplicate singer identity.'],
    [{ ...start, eventId }, 'This performance already exists.'],
    [
      { type: 'finish', eventId, generationId: 'other', completed: true },
      'This performance is no longer accepting applause.',
    ],
    [
      { type: 'applause', eventId, actor: { role: 'singer', singerId: 'ann' }, generationId: 'g' },
      'You cannot applaud your own performance.',
    ],
  ];
  for (const [event, message] of cases) expect(() => applyPointsEvent(ledger, event, ON)).toThrow(message);
  // JSON.parse returns any, which lets a wrong version past the type check. The start event
  // already has a receipt here, so the version has to be checked before the receipts.
  expect(() => applyPointsEvent({ ...ledger, version: JSON.parse('2') }, start, ON)).toThrow('Invalid points ledger.');
});
