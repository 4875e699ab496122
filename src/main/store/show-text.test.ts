/*
 * Checks that the text a ShowText keeps between calls reads the same as one written afresh from
 * the compacted show, and that it moves no more bytes than needed. Random histories of small
 * changes go through one ShowText step by step, so anything left over from an earlier show turns
 * up as a difference. A separate case compares the bytes themselves when a list in the middle has
 * to grow.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { compactShow } from '../../domain/show/compact-show.ts';
import { createInitialState } from '../../domain/show/initial-state.ts';
import type { PointsPerformance, QueueRequest, ShowState } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { ShowText } from './show-text.ts';

const empty = createInitialState('show', 'epoch');

/**
 * The artist has a letter of two bytes and quotes that JSON escapes, so counting characters
 * instead of bytes would put later entries in the wrong place.
 */
function version(index: number, title: string): LibraryVersion {
  return { id: `version-${index}`, title, artist: 'Åsa "Quote"', rating: 'unrated' };
}

function request(index: number, status: QueueRequest['status']): QueueRequest {
  return { id: `request-${index}`, singerId: null, versionId: 'version-1', status, round: null, order: null };
}

function performance(generationId: string): PointsPerformance {
  const nobody = { performers: [], applauseCount: 0, applauders: [], singerApplause: [] };
  return { generationId, ...nobody, eligibleListeners: ['a'], finished: true };
}

/**
 * Returns just the fields to replace; the test merges them into the state and raises the revision
 * itself.
 */
type Change = (state: ShowState) => Partial<ShowState>;

/**
 * Positions are drawn before the length of the list is known, so they are taken modulo that
 * length: 17 in a list of 5 means index 2. An empty list does no harm, as its map calls nothing.
 */
const change: fc.Arbitrary<Change> = fc.oneof(
  fc.integer({ min: 1, max: 700 }).map(
    (count): Change =>
      ({ versions }) => {
        // Numbers go on from the present length, so ids can repeat after a removal: when the first
        // three of ten are gone, the next is version-7, which is still there.
        const added = Array.from({ length: count }, (_, index) => version(versions.length + index, 'A song'));
        return { versions: [...versions, ...added] };
      },
  ),
  fc.tuple(fc.nat(), fc.string({ unit: 'binary', maxLength: 4000 })).map(
    ([at, title]): Change =>
      ({ versions }) => ({
        versions: versions.map((old, index) => (index === at % versions.length ? version(index, title) : old)),
      }),
  ),
  fc.tuple(fc.nat(), fc.nat(100)).map(
    ([at, count]): Change =>
      ({ versions }) => ({
        versions: versions.toSpliced(at % (versions.length + 1), count),
      }),
  ),
  fc.constantFrom('accepted' as const, 'staged' as const).map(
    (status): Change =>
      ({ requests }) => ({
        requests: [...requests, request(requests.length, status)],
      }),
  ),
  fc.nat().map(
    (at): Change =>
      ({ requests }) => ({
        requests: requests.map((old, index) => (index === at % requests.length ? request(index, 'completed') : old)),
      }),
  ),
  fc.array(fc.string(), { maxLength: 100 }).map(
    (manualQueueOrder): Change =>
      () => ({ manualQueueOrder }),
  ),
  fc.string({ unit: 'binary', maxLength: 90_000 }).map(
    (id): Change =>
      ({ policy }) => ({
        policy: { ...policy, excludeVersionIds: [id] },
      }),
  ),
  fc.constant<Change>(({ receipts }) => ({
    receipts: [
      ...receipts,
      { id: `command-${receipts.length}`, fingerprint: '{}', outcome: { ok: true, revision: 1 } },
    ],
  })),
  fc.constant<Change>(({ points }) => {
    // The first of these changes starts a ledger, which brings three more lists and makes ShowText
    // arrange all of them anew.
    const { accounts, performances, receipts } = points ?? { accounts: [], performances: [], receipts: [] };
    const generationId = `generation-${performances.length}`;
    const event = JSON.stringify({ type: 'start', eventId: generationId, generationId, participants: ['a'] });
    return {
      points: {
        version: 1,
        showId: 'show',
        accounts: [...accounts, { singerId: 'a', points: 1, credits: 0 }],
        performances: [...performances, performance(generationId)],
        receipts: [...receipts, { id: generationId, event }],
      },
    };
  }),
);

const history = fc.array(fc.tuple(change, fc.boolean()), { maxLength: 40, size: 'max' });

test('the text always reads back as the show, whichever show was written before', () =>
  fc.assert(
    fc.property(history, (steps) => {
      // One for the whole history, because the text under test depends on the calls before it.
      const text = new ShowText();
      let state = empty;
      for (const [apply, isKept] of steps) {
        const next = { ...state, ...apply(state), revision: state.revision + 1 };
        expect(JSON.parse(text.of(next).toString())).toEqual(JSON.parse(JSON.stringify(compactShow(next))));
        // A state that isn't kept has still been written. The next step starts from the older one,
        // so the text must also find its way back, as after a save that failed.
        if (isKept) state = next;
      }
    }),
    { numRuns: 40 },
  ));

test('a list that outgrows its room moves only what follows it, and the text keeps its length', () => {
  const versions = Array.from({ length: 2000 }, (_, index) => version(index, 'A song'));
  const requests = (count: number) => Array.from({ length: count }, (_, index) => request(index, 'accepted'));
  const text = new ShowText();
  // A copy, since the next call may write into the same bytes.
  const before = Buffer.from(text.of({ ...empty, versions, requests: requests(10) }));
  const after = text.of({ ...empty, versions, requests: requests(1000) });
  expect(after.length).toBe(before.length);
  // The versions stand before the requests, so all bytes up to this name must be untouched
  // although the requests grow from 10 to 1000.
  const library = before.indexOf('"requests"');
  expect(after.subarray(0, library).equals(before.subarray(0, library))).toBe(true);
});
