/*
 * Pins down how loosely typed values from tags and catalogs become a day, tempo, key or duration,
 * and how such days decide whether a song counts among the latest tracks. Most cases are table
 * rows that pair inputs with the expected reading, null standing for a refusal. The current time
 * is a fixed argument, so no result depends on the day the tests run.
 */
import { expect, test } from 'vitest';
import { latestTrackDay, recentTrackRange } from './latest-tracks.ts';
import { libraryBpm, libraryDate, libraryDurationSeconds, libraryMusicalKey, validTrackDate } from './track-facts.ts';

// Both separators must be alike, so '2024-0105' fails, and only the end or a T may follow the day.
// 1900 divides by 100 but not by 400, so it has no 29 February; 2000 has one.
test.each([
  ['20240305', '2024-03-05'],
  ['2024-03-05T10:00:00Z', '2024-03-05'],
  ['2024-02-29', '2024-02-29'],
  ['0050-01-01', '0050-01-01'],
  ['2000-02-29', '2000-02-29'],
  ['1900-02-29', null],
  ['2023-02-29', null],
  ['2024-04-31', null],
  ['2024-04-00', null],
  ['2024-13-01', null],
  ['2024-00-10', null],
  ['2024-0105', null],
  ['2024-03-05 10:00', null],
  [20240305, null],
])('the day in %o is %s', (value, day) => {
  expect(libraryDate(value)).toBe(day);
});

test('a stored day is absent or already in its one form', () => {
  // Absence means undefined alone. '20240305' can be read as a day, but its reading differs from
  // the text itself, so it doesn't pass as stored.
  expect([undefined, '2024-03-05'].every(validTrackDate)).toBe(true);
  expect([null, '', '20240305', '2024-02-30'].some(validTrackDate)).toBe(false);
});

// '1:02:03' gives (1 * 60 + 2) * 60 + 3 = 3723. Minutes may exceed 59, seconds may not, and a
// whole day of 86400 seconds is the longest duration. A tempo may be a number, a duration must be
// text.
test.each([
  [libraryBpm, [128, ' 97.5 ', 1000], [128, 97.5, 1000]],
  [libraryBpm, [0, 1000.5, '12a', '', '1e2', Number.NaN, null], null],
  [
    libraryMusicalKey,
    ['C', ' F#m', 'Bb major', 'a minor', 'E♭', '8A', '12b'],
    ['C', 'F#m', 'Bb major', 'a minor', 'E♭', '8A', '12b'],
  ],
  [libraryMusicalKey, ['H', '8C', 'C# dorian', '', 'Cmm', 8], null],
  [libraryDurationSeconds, ['3:05', '1:02:03', ' 215.4 ', '86400', '100:00'], [185, 3723, 215.4, 86400, 6000]],
  [libraryDurationSeconds, ['0', '0:00', '3:5', '3:60', '86401', '24:00:01', '1:2:3:04', 215], null],
])('%o reads %o as %o', (read, values, results) => {
  expect(values.map((value) => read(value))).toEqual(results ?? values.map(() => null));
});

test('the range of recent days ends today, in UTC', () => {
  const now = Date.parse('2024-03-31T23:59:00Z');
  // Both ends count: 2 to 31 March are 30 days.
  expect(recentTrackRange(30, now)).toEqual({ from: '2024-03-02', through: '2024-03-31' });
  expect(recentTrackRange(1, now)).toEqual({ from: '2024-03-31', through: '2024-03-31' });
  for (const days of [0, 366, 1.5]) expect(recentTrackRange(days, now)).toBeNull();
  expect(recentTrackRange(30, Number.NaN)).toBeNull();
});

const source = { provider: 'youtube', videoId: 'abc_DEF-123' } as const;
const captured = (name: string, value: string) => ({ metadataFields: [{ name, value }] });

// The columns are the song, a separate added day, and the result. The window opens on 2 March, so
// 1 March falls just outside. A release day outside the window settles the matter: the day of
// adding doesn't step in for it.
test.each([
  ['a local file added today', { localAddedDate: '2024-03-31' }, '2024-03-01', '2024-03-31'],
  ['a local file known only by its own day', {}, '2024-03-02', '2024-03-02'],
  ['a local file added 30 days ago', { localAddedDate: '2024-03-01' }, '2024-03-31', null],
  ['a release in the future', { releaseDate: '2024-04-01', localAddedDate: '2024-03-31' }, null, null],
  ['an old release added today', { releaseDate: '2001-01-01', localAddedDate: '2024-03-31' }, null, null],
  [
    'a captured release before the stored one',
    { ...captured('Release Date', '20240330'), releaseDate: '2001-01-01' },
    null,
    '2024-03-30',
  ],
  ['a local file with the day of a video', captured('Video Publication Date', '2024-03-31'), null, null],
  ['a video with its day', { source, ...captured('Video Upload Date', '2024-03-29') }, '2024-03-31', '2024-03-29'],
  ['a song of a catalog', { catalogTrack: {}, dateAdded: '2024-03-28' }, '2024-03-31', '2024-03-28'],
  ['a video without a day', { source, localAddedDate: '2024-03-31' }, '2024-03-31', null],
])('the latest tracks and %s', (_, song, addedDate, day) => {
  const now = Date.parse('2024-03-31T23:59:00Z');
  expect(latestTrackDay(song, addedDate, 30, now)).toBe(day);
  // Zero days make no range, so even songs that qualified above give null.
  expect(latestTrackDay(song, addedDate, 0, now)).toBeNull();
});
