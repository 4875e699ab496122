/*
 * Checks what a room sees of the queue: who is next, who follows and the list of all singers. One
 * small show serves all tests, and each changes copies of it. Besides the contents, the tests
 * compare object identity, since unchanged turns and lists must come back as the same objects.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../settings/default-settings.ts';
import { NO_MISSING_SONGS, queueFromNext } from './coming-up.ts';
import { createInitialState } from './initial-state.ts';
import { createSingerQueueProjection, type QueueTurn, type SingerQueueOptions } from './singer-queue.ts';
import { type QueueRequest, type ShowState, SINGER_ON_HOLD } from './state.ts';

const NOW = 1_000;
/**
 * The order is the numeric id, so within a round the requests stand in the order of their ids.
 */
const request = (id: string, singerId: string, changes: Partial<QueueRequest> = {}): QueueRequest => ({
  id,
  singerId,
  versionId: 'song',
  status: 'accepted',
  round: 1,
  order: Number(id),
  ...changes,
});
/**
 * Each entry covers one case: two names that differ in case and number, a singer on hold, an
 * archived co-singer, a blocked song and one that is still coming.
 */
const show: ShowState = {
  ...createInitialState('show', 'epoch'),
  singers: [
    { id: 'ana', name: 'Ana 10' },
    { id: 'bo', name: 'ana 9' },
    { id: 'cem', name: 'Cem', unavailableUntilMs: SINGER_ON_HOLD },
    { id: 'gone', name: 'Gone', archived: true },
  ],
  versions: [
    { id: 'song', title: 'Song', artist: 'The Lanterns', rating: 'clean' },
    { id: 'download', title: 'Download', artist: '', rating: 'clean' },
    { id: 'blocked', title: 'Blocked', artist: '', rating: 'clean' },
  ],
  policy: { ageRestricted: false, includeVersionIds: null, excludeVersionIds: ['blocked'] },
  requests: [
    request('1', 'ana', { status: 'completed', coSingerId: 'bo' }),
    request('2', 'ana', { status: 'staged', coSingerId: 'gone' }),
    request('3', 'bo', { versionId: 'blocked' }),
    request('4', 'bo', { versionId: 'download' }),
    request('5', 'cem'),
    request('6', 'ana', { round: 2 }),
  ],
  stagedRequestId: '2',
};
const plain: SingerQueueOptions = { content: 'rotation', showPoints: false, showSongsSung: false };
/**
 * Only "download" is on its way; every other song counts as not coming.
 */
const isComing = (versionId: string) => versionId === 'download';
/**
 * Makes one line of a turn, such as "Ana 10: Song, ready", and leaves null as it is.
 */
const read = (turn: QueueTurn<string> | null) =>
  turn && `${turn.singers.map(({ name }) => name).join(' & ')}: ${turn.title}, ${turn.status}`;

test('who is next, who comes after, and who waits; a song that is blocked is nowhere', () => {
  // Request 2 is staged and its archived co-singer isn't named. Request 3 is blocked, 4 is still
  // coming, and 5 waits because Cem is on hold.
  const { now, next, upcoming } = createSingerQueueProjection()(
    show,
    DEFAULT_SETTINGS,
    NOW,
    plain,
    isComing,
    NO_MISSING_SONGS,
  );
  expect(now).toBeNull();
  expect(read(next)).toBe('Ana 10: Song, ready');
  expect(upcoming.map(read)).toEqual(['ana 9: Download, preparing', 'Ana 10: Song, queued', 'Cem: Song, waiting']);
});

test('who is staged without a file lets the one after him be the next', () => {
  const project = createSingerQueueProjection();
  // Request 2 is staged, but its song is missing, so request 4 becomes next. Request 2 isn't lost:
  // it leads the upcoming turns as "queued".
  const { next, upcoming } = project(show, DEFAULT_SETTINGS, NOW, plain, isComing, new Set(['song']));
  expect(read(next)).toBe('ana 9: Download, preparing');
  expect(upcoming.map(read)[0]).toBe('Ana 10: Song, queued');
});

test('lists begin with who is next, also while nothing is ready and nobody is staged', () => {
  // Request 2 goes back to "accepted" and the staged id is cleared with it, so the two still
  // agree.
  const requests = show.requests.map((one) => (one.id === '2' ? { ...one, status: 'accepted' as const } : one));
  const waiting = { ...show, requests, stagedRequestId: null };
  const order = (missing: string) =>
    queueFromNext(waiting, DEFAULT_SETTINGS, NOW, new Set([missing])).map(({ versionId }) => versionId);
  expect(order('song')[0]).toBe('download');
  expect(order('download')[0]).toBe('song');
});

test('a list is the same one until the show, its songs or the time name somebody else', () => {
  // Bo is away at `NOW` and back at exactly `NOW + 1`, as the return time itself already counts as
  // available.
  const singers = show.singers.map((singer) =>
    singer.id === 'bo' ? { ...singer, unavailableUntilMs: NOW + 1 } : singer,
  );
  const waiting = { ...show, singers };
  const missing = new Set(['song']);
  // Hides the outer `read` and returns the list itself, so that `toBe` can compare identity.
  const read = (state: ShowState, nowMs: number, songs: ReadonlySet<string>) =>
    queueFromNext(state, DEFAULT_SETTINGS, nowMs, songs);
  const away = read(waiting, NOW, missing);
  // Neither a new revision nor an earlier time changes who is next, so the very same list is
  // expected.
  expect(read({ ...waiting, revision: 9 }, NOW - 1, missing)).toBe(away);
  expect(away[0]?.id).toBe('2');
  expect(read(waiting, NOW + 1, missing)[0]?.id).toBe('4');
  // With both songs missing nobody has a file, and the staged request 2 leads again.
  expect(read(waiting, NOW + 1, new Set(['song', 'download']))[0]?.id).toBe('2');
  const policy = { ...show.policy, excludeVersionIds: ['blocked', 'download'] };
  expect(read({ ...waiting, policy }, NOW + 1, missing)[0]?.id).toBe('2');
});

test('all singers by name, with what the room may see of them', () => {
  const options = { content: 'all-singers', showPoints: true, showSongsSung: true } as const;
  // Gone is archived and left out. "ana 9" precedes "Ana 10" because case is ignored and 9 is less
  // than 10. Without a ledger the points are 0, and the completed duet counts for both partners.
  const { roster } = createSingerQueueProjection()(show, DEFAULT_SETTINGS, NOW, options, isComing, NO_MISSING_SONGS);
  expect(roster).toEqual([
    { name: 'ana 9', points: 0, songsSung: 1 },
    { name: 'Ana 10', points: 0, songsSung: 1 },
    { name: 'Cem', points: 0, songsSung: 0 },
  ]);
});

test('a turn that stays as it was is the same object, so that it isn’t sent to the windows again', () => {
  const project = createSingerQueueProjection();
  const before = project(show, DEFAULT_SETTINGS, NOW, plain, isComing, NO_MISSING_SONGS);
  const singers = show.singers.map((singer) => (singer.id === 'bo' ? { ...singer, name: 'Bo' } : singer));
  const after = project({ ...show, singers }, DEFAULT_SETTINGS, NOW, plain, isComing, NO_MISSING_SONGS);
  expect(after.upcoming[0]).toMatchObject({ singers: [{ name: 'Bo' }] });
  // Request 6 names only Ana, whose record is untouched, so renaming Bo must not make a new turn
  // for it.
  expect(after.upcoming[1]).toBe(before.upcoming[1]);
});
