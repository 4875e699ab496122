/*
 * Asks a real catalog about snapshots that each test writes into a temporary folder. The catalog
 * and the writer share nothing but the path, so what is written between two questions must show in
 * the next answer. The tests cover words, artists and brands, the pages and their cursors, catalog
 * numbers, the latest tracks, and the status when nothing can be read.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { CatalogPage } from '../../domain/library/online-songs.ts';
import { LocalCatalog } from './local-catalog.ts';
import { WrittenSnapshot } from './snapshot.fixture.ts';

let folder: string;
let path: string;
let catalog: LocalCatalog;

// The catalog is made before there is a file: it looks for one at each question, so a test may
// write it later, or never.
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'community-'));
  path = join(folder, 'community.sqlite');
  catalog = new LocalCatalog(path);
});
afterEach(() => {
  catalog.close();
  rmSync(folder, { recursive: true });
});

const titles = ({ tracks }: CatalogPage) => tracks.map(({ title }) => title);
const find = async (words: string) => titles(await catalog.search(words, null, null));

test('words are found however they are written, and a video that several producers list only once', async () => {
  using written = new WrittenSnapshot(path);
  written.brand('KFUN', 'KaraFun', 'karafun');
  written.items([
    { Artist: 'Céline Dion', Title: 'Think Twice', video: 'thinktwice1' },
    { Artist: 'Celine Dion', Title: 'Think Twice', video: 'thinktwice1' },
    { Artist: 'Lo', Title: 'Don’t Go', Watch: 'https://elsewhere.example/1' },
  ]);
  expect(await find('celine DION')).toEqual(['Think Twice']);
  expect(await find("don't karafun")).toEqual(['Don’t Go']);
  // Each word is in some song, but all of them must be in the same one.
  expect(await find('dion lo')).toEqual([]);
  await expect(find('x')).rejects.toThrow('Enter at least two characters to search.');
});

test('an artist and a brand are looked through', async () => {
  using written = new WrittenSnapshot(path);
  written.brand('K-F', 'KaraFun', null);
  written.brand('OTHER', 'Other Makers', 'other-makers');
  written.items([
    { Artist: 'Zoë  Quill', Title: 'One', Brand: 'K-F' },
    { Artist: 'Zoe Quill Band', Title: 'Two', Brand: 'OTHER' },
  ]);
  const browse = async (filter: Parameters<LocalCatalog['search']>[1]) =>
    titles(await catalog.search('', filter, null));
  // The whole name must be the same, apart from accents, case and spaces; a name that only begins
  // so, as the band's does, is another artist.
  expect(await browse({ artist: 'ZOE QUILL' })).toEqual(['One']);
  expect(await browse({ brand: 'kv' })).toEqual(['One']);
  expect(await browse({ brand: 'other-makers' })).toEqual(['Two']);
});

test('pages follow each other until the catalog changes, not when the other program only saves it again', async () => {
  using written = new WrittenSnapshot(path);
  const items = Array.from({ length: 120 }, (_, place) => ({ Artist: 'Lo', Title: `Song ${place}` }));
  written.items(items);
  const first = await catalog.search('song', null, null);
  written.items(items, 2n ** 60n);
  // This moves the log into the database file and empties it, so the files change while the songs
  // stay as they were. The cursor of the first page must outlive that.
  written.run('PRAGMA wal_checkpoint(TRUNCATE)');
  const second = await catalog.search('song', null, first.nextCursor ?? null);
  const third = await catalog.search('song', null, second.nextCursor ?? null);
  // 120 songs make pages from 0, 50 and 100. The last has 20 and no cursor, as nothing follows it.
  expect([first, second, third].map(({ tracks, limited }) => [tracks.length, limited])).toEqual([
    [50, true],
    [50, true],
    [20, false],
  ]);
  expect([second.tracks[0]?.title, third.nextCursor, third.lastSuccess]).toEqual(['Song 50', null, null]);
  // A cursor belongs to its question: with other words it is refused, although the snapshot is the
  // same.
  expect((await catalog.search('other', null, first.nextCursor ?? null)).status).toBe('invalid-request');
  // One song fewer is another catalog. Its places have shifted, so going on at 50 would leave out
  // a song.
  written.items(items.slice(1));
  expect((await catalog.search('song', null, first.nextCursor ?? null)).status).toBe('invalid-request');
});

test('a number counts only where the brand, the video and who says it leave no doubt', async () => {
  using written = new WrittenSnapshot(path);
  written.brand('KFUN', 'KaraFun', 'karafun');
  const videos = ['clear_video', 'twice_video', 'other_brand', 'only_rumour', 'two_numbers'];
  // "twice_video" is listed a second time, by another artist, which is enough to leave it without
  // a number.
  written.items([...videos, 'twice_video'].map((video, place) => ({ Artist: `Lo ${place}`, Title: video, video })));
  for (const video of videos) {
    const evidence = video === 'only_rumour' ? 'guess' : 'creator-catalog';
    // One video gets its number under another brand and one on weaker evidence. Neither may show
    // it.
    written.number(video, video === 'other_brand' ? 'sunfly' : 'karafun', 'KV-7', evidence);
  }
  written.number('two_numbers', 'karafun', 'KV-8', 'creator-catalog');
  const { tracks } = await catalog.search('lo', null, null);
  // The songs without a number are still found; only those that have one are compared here.
  expect(tracks.flatMap(({ title, catalogNumber }) => (catalogNumber ? [[title, catalogNumber]] : []))).toEqual([
    ['clear_video', 'KV-7'],
  ]);
});

test('the latest tracks are the newest of so many days, with a video', async () => {
  using written = new WrittenSnapshot(path);
  // Two days up to March 10 are March 9 and 10. "Yesterday" is already March 10 in UTC but counts
  // by its written day, "Elsewhere" has no https link and so no video, and "Long ago" is a day too
  // old.
  written.items([
    { Artist: 'Lo', Title: 'Yesterday', Created: '2024-03-09T23:30:00-05:00' },
    { Artist: 'Lo', Title: 'Today', Created: `/Date(${Date.UTC(2024, 2, 10, 5)}+0100)/` },
    { Artist: 'Lo', Title: 'Today, too', Created: '20240310' },
    { Artist: 'Lo', Title: 'Elsewhere', Created: '2024-03-10', Watch: 'http://youtu.be/elsewhere01' },
    { Artist: 'Lo', Title: 'Long ago', Created: '2024-03-08' },
  ]);
  const now = Date.UTC(2024, 2, 10, 12);
  // The two of March 10 keep the order in which they were written.
  expect(titles(await catalog.latest(2, null, now))).toEqual(['Today', 'Today, too', 'Yesterday']);
  expect(await catalog.latest(0, null, now)).toMatchObject({ status: 'ready', tracks: [] });
});

test('what can’t be read says so, and is read again when it can', async () => {
  const status = async () => (await catalog.search('song', null, null)).status;
  expect(await status()).toBe('missing');
  // A folder in the file's place exists, so it isn't "missing", but it can't be read as a
  // database.
  mkdirSync(path);
  expect(await status()).toBe('unavailable');
  rmSync(path, { recursive: true });
  using written = new WrittenSnapshot(path);
  expect(await status()).toBe('uninitialized');
  written.text('{"Items":[]}');
  expect(await status()).toBe('unavailable');
  written.items([{ Artist: 'Lo', Title: 'Song' }]);
  expect(await status()).toBe('ready');
});
