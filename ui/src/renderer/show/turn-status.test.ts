/*
 * Checks the words that tell when each waiting turn is sung. `waitingTurns` and `turnStatus` run
 * together here, because the words depend on the obstacle and the `isNext` that the first works
 * out for the second. The cases share a show with a duet and a solo and change only parts of the
 * show or of the host's state. Each expected list holds one text per turn, in the order of the
 * queue, with "NEXT: " before the one that comes up first.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import { type QueueRequest, type ShowState, SINGER_ON_HOLD } from '../../../../src/domain/show/state.ts';
import type { StreamingSource } from '../../../../src/domain/songs/library-version.ts';
import { smallShow } from '../../../../test/host-page/small-show.ts';
import { type HostState, INITIAL_HOST_STATE } from '../host/host-state.ts';
import { turnStatus } from './turn-status.ts';
import { waitingTurns } from './waiting-turns.ts';

const NOW = 1_000_000;
const SHOW = smallShow();
/**
 * Both turns get the same round and order, and a version id made from their own: the duet sings
 * "song of duet".
 */
const turn = (id: string, singerId: string): QueueRequest => ({
  id,
  singerId,
  versionId: `song of ${id}`,
  status: 'accepted',
  round: 3,
  order: 5,
});
/**
 * The duet has two performers, so it can be held up by its partner alone, while the solo stays
 * free to come up.
 */
const REQUESTS = [{ ...turn('duet', 'singer-0'), coSingerId: 'singer-1' }, turn('solo', 'singer-2')];
const VERSIONS = REQUESTS.map(({ versionId }) => ({ id: versionId, title: '', artist: '', rating: 'clean' }) as const);

const STAGED = { requests: REQUESTS.map((request, at) => (at === 0 ? { ...request, status: 'staged' } : request)) };
/**
 * Staging shows in two places, the request's status and the show's `stagedRequestId`, and both
 * must name the duet. The cast is needed because "staged" is inferred as a plain string above.
 */
const NEXT = { ...STAGED, stagedRequestId: 'duet' } as Partial<ShowState>;
const BLOCKED = { policy: { ...SHOW.policy, excludeVersionIds: ['song of duet'] } };
/** The partner of the duet is away until then. */
const partnerAway = (unavailableUntilMs: number) => ({
  singers: SHOW.singers.map((singer) => (singer.id === 'singer-1' ? { ...singer, unavailableUntilMs } : singer)),
});

/**
 * Both arguments are spread last, so they can replace any default here. `turnStatus` gets the
 * settings from the finished state, so that it works with the same ones as `waitingTurns`.
 */
function read(change: Partial<ShowState>, others: Partial<HostState>): readonly string[] {
  const show = { ...SHOW, requests: REQUESTS, versions: VERSIONS, playback: null, ...change };
  const state = { ...INITIAL_HOST_STATE, settings: DEFAULT_SETTINGS, show, now: NOW, ...others };
  return waitingTurns(state).map(
    (turn) => `${turn.isNext ? 'NEXT: ' : ''}${turnStatus(show, state.settings, NOW, turn)}`,
  );
}

// An away time of 60,001 ms reads "2 min", since 60,001 / 60,000 is rounded up; at exactly NOW the
// partner counts as back. An obstacle is told before a promotion, so the promoted but blocked duet
// reads as unavailable. A promoted turn keeps its words behind a staged one, though "NEXT: " goes
// to the staged.
test.each<[string, Partial<ShowState>, 'singer' | 'fifo', string[], string[]]>([
  ['nobody is staged yet', {}, 'singer', [], ['NEXT: Next in queue', 'Round 3']],
  ['staged', NEXT, 'fifo', [], ['NEXT: Next in queue', 'In request order']],
  ['staged, its file gone', NEXT, 'singer', ['song of duet'], ['File missing', 'NEXT: Next in queue']],
  ['all files gone', NEXT, 'singer', ['song of duet', 'song of solo'], ['File missing', 'File missing']],
  [
    'staged, the partner on hold',
    { ...NEXT, ...partnerAway(SINGER_ON_HOLD) },
    'singer',
    [],
    ['Singer on hold', 'NEXT: Next in queue'],
  ],
  [
    'staged and no longer allowed',
    { ...NEXT, ...BLOCKED },
    'singer',
    [],
    ['Next · unavailable under current policy', 'NEXT: Next in queue'],
  ],
  ['the partner away', partnerAway(NOW + 60_001), 'singer', [], ['NEXT: Next in queue', 'Unavailable · back in 2 min']],
  ['the partner just back', partnerAway(NOW), 'singer', [], ['NEXT: Next in queue', 'Round 3']],
  ['promoted', { promotedRequestId: 'solo' }, 'singer', [], ['NEXT: Promoted · next', 'Round 3']],
  [
    'promoted behind the staged',
    { ...NEXT, promotedRequestId: 'solo' },
    'singer',
    [],
    ['NEXT: Next in queue', 'Promoted · next'],
  ],
  [
    'not allowed, though promoted',
    { ...BLOCKED, promotedRequestId: 'duet' },
    'singer',
    [],
    ['Unavailable under current policy', 'NEXT: Next in queue'],
  ],
])('%s', (_, change, rotationMode, missing, expected) => {
  const settings = { ...DEFAULT_SETTINGS, rotationMode };
  expect(read(change, { settings, missingMedia: new Set(missing) })).toEqual(expected);
});

test.each<[StreamingSource, string]>([
  [{ provider: 'youtube', videoId: 'umbrellas17' }, 'Not downloaded'],
  [{ provider: 'karafun', catalog: 'catalog', songId: '88214' }, 'Can’t start yet'],
])('a slow song of %j is waited for, a failed one is passed over: %s', (source, status) => {
  // Both songs get the source, but only the duet has an entry in `comingSongs` below. The solo
  // therefore has no preparation and is free to come up.
  const change = { ...NEXT, versions: VERSIONS.map((version) => ({ ...version, source })) };
  const waiting = { phase: 'waiting', received: 0, total: null, failure: null } as const;
  // A song that is merely waiting isn't stuck, so it is no obstacle and the duet stays next.
  expect(read(change, { comingSongs: { 'song of duet': waiting } })[0]).toBe('NEXT: Next in queue');
  // `isStuck` puts the song among the missing ones. As it also has a preparation, the words aren't
  // "File missing" but depend on the provider.
  const failed = { ...waiting, phase: 'failed', failure: 'It is gone.', isStuck: true } as const;
  expect(read(change, { comingSongs: { 'song of duet': failed } })).toEqual([status, 'NEXT: Next in queue']);
});

test.each<[StreamingSource | null]>([[null], [{ provider: 'youtube', videoId: 'umbrellas17' }]])(
  'a song that is here and was refused is passed over: %j',
  (source) => {
    // Spreading null adds nothing, so in the first case the version has no source at all.
    const versions = VERSIONS.map((version) => ({ ...version, ...(source && { source }) }));
    // `isHere` with a failure gives a preparation even without a source. For YouTube it also turns
    // "Not downloaded" into "Can’t start yet".
    const refused = { phase: 'failed', received: 0, total: null, failure: 'No.', isHere: true, isStuck: true } as const;
    const told = read({ ...NEXT, versions }, { comingSongs: { 'song of duet': refused } });
    expect(told).toEqual(['Can’t start yet', 'NEXT: Next in queue']);
  },
);
