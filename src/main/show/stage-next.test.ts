/*
 * Checks which request is staged next, on a queue of three singers with one song each. The cases
 * vary who is present, which files are there, what was staged before and who was passed over. They
 * also check that the state object stays the same when nothing changes.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../domain/settings/default-settings.ts';
import { createInitialState } from '../../domain/show/initial-state.ts';
import { type ShowState, SINGER_ON_HOLD } from '../../domain/show/state.ts';
import { stageNextApproved } from './stage-next.ts';

/**
 * Each letter is the id of a singer, of a song and of a request at once, so the cases can name all
 * three by it.
 */
const SONGS = ['a', 'b', 'c'];
const READINESS = {
  settings: DEFAULT_SETTINGS,
  now: 0,
  missingSongs: new Set<string>(),
  passedOver: new Set<string>(),
};

/** Ana, Bo and Cem wait with one song each. */
function queue(changes: Partial<ShowState>): ShowState {
  // The request named as staged also gets that status, so id and status agree from the start. The
  // changes come last and replace whole fields.
  return {
    ...createInitialState('show', 'epoch'),
    singers: SONGS.map((id) => ({ id, name: id })),
    versions: SONGS.map((id) => ({ id, title: id, artist: '', rating: 'clean' })),
    requests: SONGS.map((id, index) => ({
      id,
      singerId: id,
      versionId: id,
      status: id === changes.stagedRequestId ? 'staged' : 'accepted',
      round: 1,
      order: index + 1,
    })),
    ...changes,
  };
}

const held = queue({}).singers.map((singer) =>
  singer.id === 'a' ? { ...singer, unavailableUntilMs: SINGER_ON_HOLD } : singer,
);

// The third value lists the songs whose file is there: "bc" means that only a lacks it.
test.each<[string, Partial<ShowState>, ready: string, staged: string | null]>([
  ['the first in turn', {}, 'abc', 'a'],
  ['whose singer is there', { singers: held }, 'abc', 'b'],
  ['whose song is allowed', { policy: { ...queue({}).policy, excludeVersionIds: ['a'] } }, 'abc', 'b'],
  ['whose file is there', {}, 'c', 'c'],
  ['in the place of one without its file', { stagedRequestId: 'a' }, 'bc', 'b'],
  ['in the place of one whose singer is away by now', { singers: held, stagedRequestId: 'a' }, 'abc', 'b'],
  ['or the same when no other is better', { stagedRequestId: 'a' }, '', 'a'],
  ['or the same when its file is there', { stagedRequestId: 'b' }, 'abc', 'b'],
  ['or none', {}, '', null],
])('%s', (_, changes, ready, staged) => {
  const before = queue(changes);
  const after = stageNextApproved(before, { ...READINESS, isReady: (id) => ready.includes(id) });
  expect(after.stagedRequestId).toBe(staged);
  expect(after.requests.filter(({ status }) => status === 'staged').map(({ id }) => id)).toEqual(
    staged ? [staged] : [],
  );
  // The same object comes back exactly when the staged request stays, which lets the caller skip a
  // save.
  expect(after === before).toBe(staged === before.stagedRequestId);
});

// The one passed over must be ready and first in the order to take the place. In the fourth case
// the order is b, a, c: b comes before a, so c stays.
test.each<[string, Partial<ShowState>, ready: string, passedOver: string, staged: string]>([
  ['who was passed over takes his turn once he can sing', { stagedRequestId: 'b' }, 'abc', 'a', 'a'],
  ['but not while he can’t', { stagedRequestId: 'b' }, 'bc', 'a', 'b'],
  ['nor when he stands behind by now', { stagedRequestId: 'b', manualQueueOrder: ['b', 'c', 'a'] }, 'abc', 'a', 'b'],
  ['nor when somebody else comes first', { stagedRequestId: 'c', manualQueueOrder: ['b', 'a', 'c'] }, 'abc', 'a', 'c'],
  ['of two the first in the order', { stagedRequestId: 'c' }, 'abc', 'ba', 'a'],
])('%s, and then it stays so', (_, changes, ready, passedOver, staged) => {
  const readiness = {
    ...READINESS,
    // The letters become a set below; "ba" puts b in first, yet a is staged, as the queue decides
    // and not the set.
    isReady: (id: string) => ready.includes(id),
    passedOver: new Set(passedOver),
  };
  const after = stageNextApproved(queue(changes), readiness);
  expect(after.stagedRequestId).toBe(staged);
  // A second run with the same people passed over must not swap again.
  expect(stageNextApproved(after, readiness)).toBe(after);
});

test('songs known to lack their file are not looked for on the disk', () => {
  const lookedFor: string[] = [];
  // push returns the new length, at least 1, so each song looked for counts as ready and is noted.
  const look = (id: string) => lookedFor.push(id) > 0;
  const missingSongs = new Set(['a', 'b']);
  const { stagedRequestId } = stageNextApproved(queue({}), { ...READINESS, isReady: look, missingSongs });
  expect([stagedRequestId, lookedFor]).toEqual(['c', ['c']]);
});
