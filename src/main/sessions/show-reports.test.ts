/*
 * Runs the report database against a real file in a temporary folder, new for each test. Most
 * tests feed it positions on an invented clock, so starts, ends and pauses are exact numbers, and
 * then read back a page of reports. The last one closes the database and opens it again to check
 * what stays on disk.
 */
import { mkdtempSync, rmSync, statSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { ShowReportDatabase } from './show-report-database.ts';

const MINUTE = 60_000;

let folder: string;
let path: string;
/**
 * A test that opens another database assigns it here, so that the cleanup closes the right one.
 */
let reports: ShowReportDatabase;

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'reports-'));
  path = join(folder, 'show-reports.sqlite');
  reports = new ShowReportDatabase(path);
});
afterEach(() => {
  // Before the folder goes, as an open database file can't be removed on every system.
  reports.close();
  rmSync(folder, { recursive: true });
});

const song = (id: string, source?: LibraryVersion['source']): LibraryVersion => ({
  id,
  title: `Song ${id}`,
  artist: 'The Lanterns',
  rating: 'clean',
  ...(source && { source }),
});

/** The player tells of positions in seconds, a second after each other. */
function play(
  generation: string,
  from: number,
  positions: readonly number[],
  show = 'show',
  version = song('a'),
): void {
  // The null stands for a missing second singer and must not be counted.
  const track = { generation, version, singerIds: ['ann', null] };
  positions.forEach((position, index) => void reports.observe(show, track, position, from + index * 1000));
}

/**
 * The first page, without a limit of days.
 */
const all = (now: number) => reports.page(null, 0, now);

test.each([
  ['one report', [10], 0],
  ['a song that moves', [10, 11], 1],
  ['a song that is faster', [10, 12.3], 1],
  ['a jump', [10, 12.5], 0],
  ['a song that stands', [10, 10], 0],
  ['a step back', [10, 9], 0],
])('%s proves %s: %i', (_, positions, tracks) => {
  play('g', 5000, positions);
  // The report runs from the first position at 5,000 to the second at 6,000, hence 1,000 ms for
  // each counted track.
  expect(all(9000).totals).toEqual({ shows: tracks, durationMs: tracks * 1000, tracks });
});

test('a song that is paused, sought in and played on stands once, and its show ends where it last moved', () => {
  play('g', 0, [0, 1, 2, 3, 4]);
  reports.resetObservation();
  // A single position after a reset has nothing to be compared with, so it writes nothing.
  play('g', 60_000, [4]);
  reports.resetObservation();
  // The generation is known, so no second track appears. The end moves to 71,000 with the first
  // pair and to 72,000 with the reset.
  play('g', 70_000, [100, 101, 102]);
  reports.resetObservation();
  expect(all(80_000)).toMatchObject({
    totals: { shows: 1, durationMs: 72_000, tracks: 1 },
    rows: [{ startedAt: 0, singers: 1, active: true }],
    active: true,
  });
});

test('another show, a long pause and the host begin new reports; only the last one goes on', () => {
  play('a', 0, [0, 1]);
  play('b', 80 * MINUTE, [0, 1]);
  // The last report ended at 80 minutes and one second, more than 90 minutes ago. The song at 80
  // minutes still joined the first report.
  play('c', 171 * MINUTE, [0, 1]);
  play('d', 172 * MINUTE, [0, 1], 'other show');
  reports.finish(173 * MINUTE);
  expect(all(173 * MINUTE).active).toBe(false);
  // This song belongs to the report that was just ended: it neither opens that one again nor
  // begins another.
  play('d', 174 * MINUTE, [2, 3], 'other show');
  play('e', 175 * MINUTE, [0, 1], 'other show');
  const { rows, totals } = all(176 * MINUTE);
  expect(rows.map(({ tracks, active }) => [tracks, active])).toEqual([
    [1, true],
    [1, false],
    [1, false],
    [2, false],
  ]);
  expect(totals.tracks).toBe(5);
  // One day back from here is 1 ms, so the report that began at 0 falls out and three of four are
  // left.
  expect(reports.page(1, 0, 24 * 60 * MINUTE + 1).totals.shows).toBe(3);
});

test('each applause and photo counts once, and only for the show that goes on', () => {
  // No report exists yet, so this one is dropped.
  reports.engagement('show', 'applause', 'early', 0);
  play('g', 0, [0, 1]);
  for (const [show, kind, id] of [
    ['show', 'applause', '1'],
    ['show', 'applause', '1'],
    ['show', 'photo', '1'],
    ['other', 'photo', '2'],
  ] as const) {
    // The photo shares its id with the applause and still counts, since the kind is part of the
    // key.
    reports.engagement(show, kind, id, 2000);
  }
  expect(all(2000).rows).toMatchObject([{ applause: 1, photos: 1 }]);
});

test('songs are known by the number of their source, and pages end with the last one', () => {
  expect(all(0)).toMatchObject({ rows: [], page: 0, pageCount: 0 });
  const sources: readonly (readonly [string, LibraryVersion['source']])[] = [
    ['own', undefined],
    ['KV-12', { provider: 'karafun', catalog: 'catalog', songId: '12' }],
    ['karafun-community:12', { provider: 'karafun', catalog: 'community', songId: '12' }],
    ['youtube:aaaaaaaaaaa', { provider: 'youtube', videoId: 'aaaaaaaaaaa' }],
  ];
  // Two seconds apart, all four fall into one report in the order of the list.
  for (const [index, [, source]] of sources.entries()) {
    play(`g${index}`, index * 2000, [0, 1], 'show', song('own', source));
  }
  const [report] = all(MINUTE).rows;
  // Page 7 doesn't exist: the last one, page 0, comes instead.
  const { tracks, page, pageCount } = reports.details(report?.id ?? '', 7);
  expect(tracks.map(({ songId }) => songId)).toEqual(sources.map(([songId]) => songId));
  expect([page, pageCount]).toEqual([0, 1]);
  expect(reports.details('unknown', 0)).toEqual({ tracks: [], page: 0, pageCount: 0 });
});

test('the database is the host’s own file, and everything stays in it', () => {
  play('g', 0, [0, 1]);
  reports.close();
  reports = new ShowReportDatabase(path);
  expect(all(2000).totals.tracks).toBe(1);
  // The mask leaves out the bits for the type of file.
  expect(statSync(path).mode & 0o777).toBe(0o600);
  // The target is a valid database, so only the link itself can be the reason for the refusal.
  symlinkSync(path, join(folder, 'link'));
  expect(() => new ShowReportDatabase(join(folder, 'link'))).toThrow('Expected a local show report database file.');
});
