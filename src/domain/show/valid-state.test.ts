/*
 * Tests two levels of checking on the same stored show. `validState` demands every rule, while
 * `hasShowTypes` only asks whether the fields have the right types. A show that breaks a rule can
 * therefore still be opened, but one with wrong types is damaged and fails both. Each case changes
 * a single field of a fresh show, so a refusal has one cause.
 */
import { expect, test } from 'vitest';
import { addSinger, addSong, drivenShow, request } from '../../../test/fixtures/driven-show.ts';
import { largeShow } from '../../../test/fixtures/large-show.ts';
import { hasShowTypes } from './show-types.ts';
import type { ShowState } from './state.ts';
import { validState } from './valid-state.ts';

/** Ann sings "a", Bob is next with "b", "c" waits first in the host's order, Dan was removed. */
function storedShow(): ShowState {
  const show = drivenShow();
  // The show is built by real commands, so its points, receipts and references fit together as in
  // use.
  show.play(
    ...['ann', 'bob', 'cat', 'dan'].map(addSinger),
    { type: 'removeSinger', singerId: 'dan' },
    addSong('v'),
    addSong('stream', { source: { provider: 'youtube', videoId: 'abcdefghijk' } }),
    request('a', 'ann', 'v'),
    request('b', 'bob', 'v'),
    request('c', 'cat', 'v'),
    { type: 'stage' },
    { type: 'start', generationId: 'g' },
    { type: 'moveRequest', requestId: 'c', beforeRequestId: null },
    { type: 'stage' },
  );
  // Going through JSON gives what storage would: fields that are undefined disappear, and the
  // tests get a copy they can change.
  return JSON.parse(JSON.stringify(show.state));
}

function storedShowWith(path: string, value: unknown): unknown {
  const stored = storedShow();
  const keys = path.split('.');
  const last = keys.pop() ?? '';
  // Walks to the record that holds the last key. For "singers.0.name" that is the first singer,
  // whose `name` is then set.
  const owner = keys.reduce<unknown>((record, key) => Reflect.get(Object(record), key), stored);
  Reflect.set(Object(owner), last, value);
  return stored;
}

test('accepts stored shows, unassigned requests only where they are allowed', () => {
  const stored = storedShow();
  expect(validState(stored, false)).toBe(true);
  // Request "d" has no singer, so the same state is valid or not depending on the second argument
  // alone.
  const unassigned = drivenShow(stored);
  unassigned.play(request('d', null, 'v'));
  expect([validState(unassigned.state, true), validState(unassigned.state, false)]).toEqual([true, false]);
  expect(validState(largeShow(), false)).toBe(true);
});

test.each<[string, unknown]>([
  ['showId', ' '],
  ['revision', -1],
  ['currentRound', 0],
  ['nextStartAtMs', 1.5],
  ['usedGenerationIds', []],
  ['stagedRequestId', 'c'],
  ['stagedRequestId', null],
  ['promotedRequestId', 'missing'],
  ['manualQueueOrder', ['c', 'c']],
  ['playback', null],
  ['playback.status', 'stopped'],
  ['playback.requestId', 'b'],
  ['singers.0.name', ''],
  ['singers.0.id', 'bob'],
  ['versions.1.id', 'v'],
  ['versions.0.removedFromLibrary', false],
  ['versions.1.localAddedDate', '2025-01-01'],
  ['versions.1.source.videoId', 'short'],
  ['requests.2.status', 'staged'],
  ['requests.2.status', 'toString'],
  ['requests.2.singerId', 'dan'],
  ['requests.2.coSingerId', 'cat'],
  ['requests.2.versionId', 'missing'],
  ['requests.2.id', 'a'],
  ['requests.2.catalogRequestVideoId', 'short'],
  ['points.showId', 'other'],
  ['points.accounts.0.credits', 6],
  ['points.accounts.0.singerId', 'nobody'],
  ['points.performances.0.eligibleListeners', ['ann']],
  ['points.queueAwards.0', { requestId: 'b', singerId: 'bob' }],
  ['points.receipts.0.id', 'queue:command-7'],
])('refuses a stored show with %s as %j, which can still be opened', (path, value) => {
  const stored = storedShowWith(path, value);
  // Unassigned requests are allowed here, so that rule can't be the reason for the refusal. With
  // `stagedRequestId` "c", for example, the staged request is still "b".
  expect(validState(stored, true)).toBe(false);
  expect(hasShowTypes(stored)).toBe(true);
});

test.each<[string, unknown]>([
  ['revision', '7'],
  ['policy', undefined],
  ['policy.excludeVersionIds', [1]],
  ['singers', {}],
  ['singers.0', null],
  ['singers.0.name', 5],
  ['versions.0.artist', undefined],
  ['versions.0.hostAnnotations', { tags: 'rock', notes: '' }],
  ['versions.1.source', 'youtube'],
  ['requests.0.versionId', ['v']],
  ['playback', 'g'],
  ['points.performances.0.applauders', null],
  ['points.receipts.0.event', {}],
])('a show with %s as %j is damaged', (path, value) => {
  const stored = storedShowWith(path, value);
  expect(hasShowTypes(stored)).toBe(false);
  // Wrong types must make `validState` return false, not throw.
  expect(validState(stored, true)).toBe(false);
});
