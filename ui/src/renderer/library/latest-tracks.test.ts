/*
 * Runs the steps behind the list of latest tracks on the state of a fixture host: `latestRows`
 * gathers the rows, `newTrackDay` gives the function that dates them, and `latestOf` leaves out
 * and sorts. No catalog videos are passed in, so the rows come from the versions of the show.
 * Dates are counted back from today, so the expectations hold on whichever day the tests run.
 */
import { expect, test } from 'vitest';
import { createInitialState } from '../../../../src/domain/show/initial-state.ts';
import type { QueueRequest } from '../../../../src/domain/show/state.ts';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';
import { startHost } from '../host/host.fixture.ts';
import { latestOf, latestRows } from './latest-tracks.ts';
import { newTrackDay } from './new-tracks.ts';

const DAY_MS = 86_400_000;
/**
 * The first ten characters of the ISO text are the day in UTC, as YYYY-MM-DD.
 */
const daysAgo = (days: number) => new Date(Date.now() - days * DAY_MS).toISOString().slice(0, 10);
const song = (id: string, more: Partial<LibraryVersion>): LibraryVersion => ({
  id,
  title: id,
  artist: 'The Lanterns',
  rating: 'clean',
  ...more,
});
const video = (videoId: string) => ({
  source: { provider: 'youtube', videoId } as const,
  releaseDate: daysAgo(1),
});

test('the latest songs that nobody knows yet, newest first', () => {
  const { state } = startHost();
  const sung: QueueRequest = {
    id: 'r',
    singerId: null,
    versionId: 'sung',
    status: 'completed',
    round: null,
    order: null,
  };
  // Songs drop out for different reasons: 'old' was added 40 days ago, 'sung' has a completed
  // request, 'missing' lacks its file, and 'video' has the same video id as 'same video', which
  // was sung.
  state.change({
    missingMedia: new Set(['missing']),
    show: {
      ...createInitialState('show', 'epoch'),
      requests: [sung, { ...sung, id: 'r2', versionId: 'same video' }],
      versions: [
        song('old', { localAddedDate: daysAgo(40) }),
        song('10 b', { localAddedDate: daysAgo(3) }),
        song('9 a', { localAddedDate: daysAgo(3) }),
        song('by its file', {}),
        song('sung', { localAddedDate: daysAgo(1) }),
        song('missing', { localAddedDate: daysAgo(1) }),
        song('video', video('aaaaaaaaaaa')),
        song('same video', video('aaaaaaaaaaa')),
        song('other video', video('bbbbbbbbbbb')),
      ],
    },
  });
  const { current } = state;
  // This song has no date of its own, so it is listed only because its file has one.
  const files = new Map([['by its file', { dateAdded: daysAgo(2) }]]);
  const latest = latestOf(latestRows({ state: current, videos: [] }), newTrackDay(current), files);
  // '9 a' and '10 b' share a day, so their titles decide. A plain comparison of characters would
  // put '10 b' first.
  expect(latest.map(({ song, date }) => [song.id, date])).toEqual([
    ['other video', daysAgo(1)],
    ['by its file', daysAgo(2)],
    ['9 a', daysAgo(3)],
    ['10 b', daysAgo(3)],
  ]);
});

test('a new song of a connected account stays one of the latest when it is queued', () => {
  const { state } = startHost();
  const queued = song('queued', {
    source: { provider: 'karafun', catalog: 'catalog', songId: '17' },
    releaseDate: daysAgo(2),
  });
  state.change({ show: { ...createInitialState('show', 'epoch'), versions: [queued] } });
  // Reads `state.current` anew at each call, so the second expectation sees the connected account.
  const latest = () =>
    latestOf(latestRows({ state: state.current, videos: [] }), newTrackDay(state.current), new Map());
  expect(latest()).toEqual([]);
  state.change({ karaFun: { ...state.current.karaFun, state: 'connected' } });
  expect(latest()).toMatchObject([{ song: { id: 'queued' }, date: daysAgo(2) }]);
});
