import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../domain/settings/default-settings.ts';
import { createInitialState } from '../../domain/show/initial-state.ts';
import { type ShowState, SINGER_ON_HOLD } from '../../domain/show/state.ts';
import { stageNextApproved } from './stage-next.ts';

const SONGS = ['a', 'b', 'c'];

/** Ana, Bo and Cem wait with one song each. */
function queue(changes: Partial<ShowState>): ShowState {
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

test.each<[string, Partial<ShowState>, ready: string, staged: string | null]>([
  ['the first in turn', {}, 'abc', 'a'],
  ['whose singer is there', { singers: held }, 'abc', 'b'],
  ['whose song is allowed', { policy: { ...queue({}).policy, excludeVersionIds: ['a'] } }, 'abc', 'b'],
  ['whose file is there', {}, 'c', 'c'],
  ['in the place of one without its file', { stagedRequestId: 'a' }, 'bc', 'b'],
  ['or the same when no other is better', { stagedRequestId: 'a' }, '', 'a'],
  ['or the same when its file is there', { stagedRequestId: 'b' }, 'abc', 'b'],
  ['or none', {}, '', null],
])('%s', (_, changes, ready, staged) => {
  const before = queue(changes);
  const after = stageNextApproved(before, DEFAULT_SETTINGS, 0, (id) => ready.includes(id), new Set());
  expect(after.stagedRequestId).toBe(staged);
  expect(after.requests.filter(({ status }) => status === 'staged').map(({ id }) => id)).toEqual(
    staged ? [staged] : [],
  );
  expect(after === before).toBe(staged === before.stagedRequestId);
});

test('songs known to lack their file are not looked for on the disk', () => {
  const lookedFor: string[] = [];
  const look = (id: string) => lookedFor.push(id) > 0;
  const { stagedRequestId } = stageNextApproved(queue({}), DEFAULT_SETTINGS, 0, look, new Set(['a', 'b']));
  expect([stagedRequestId, lookedFor]).toEqual(['c', ['c']]);
});
