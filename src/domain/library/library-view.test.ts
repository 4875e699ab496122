/*
 * Checks libraryView on five songs and one file name, by comparing the ids that come back, in
 * order. The tables go through search words, filters and sort orders one at a time, each with the
 * other settings left at values that drop or move nothing.
 */
import { expect, test } from 'vitest';
import type { LibraryVersion } from '../songs/library-version.ts';
import { type LibraryFilter, libraryView } from './library-view.ts';

/**
 * The songs carry several traps: accents, a dotted İ and full-width letters for the search, 9
 * against 10 for the order of numbers, and an artist of two spaces that must count as blank like
 * the empty one.
 */
const SONGS: readonly LibraryVersion[] = [
  { id: 'bus', title: 'Don’t Miss the Night Bus', artist: 'Zoë Quill', rating: 'clean', isDuet: true },
  { id: 'cafe', title: 'Café İstanbul 10', artist: '', rating: 'explicit', metadataAmbiguous: true },
  { id: 'lights', title: 'night lights', artist: 'ÅBC Choir', rating: 'unrated', djCode: 'SBN-0412', trackNumber: '7' },
  {
    id: 'kara',
    title: 'Cafe Istanbul 9',
    artist: 'abba-dabba',
    rating: 'uncertain',
    source: { provider: 'karafun', catalog: 'catalog', songId: '88214' },
    hostAnnotations: { tags: ['Closing time'], notes: '' },
  },
  {
    id: 'field',
    title: 'Ŧɨŧłɇ',
    artist: '  ',
    rating: 'clean',
    metadataFields: [{ name: 'Mood', value: 'Slow ＡＢＣ' }],
    hostAnnotations: { tags: ['Closing time'], notes: 'quiet' },
  },
];
const FILES = { lights: 'Lampen bei Nacht.mp4' };

/**
 * The defaults keep import order and drop nothing, and tags are matched, unlike in libraryView
 * itself, where that is off unless asked for.
 */
const found = (query: string, sort = 'import-oldest', filter: LibraryFilter = 'all', matchHostTags = true) =>
  libraryView(SONGS, query, FILES, sort, filter, { matchHostTags }).map(({ id }) => id);

test.each([
  ['', ['bus', 'cafe', 'lights', 'kara', 'field']],
  ['NIGHT', ['bus', 'lights']],
  // Each word may stand in another field, and inside a longer word.
  ['  choir   ight ', ['lights']],
  ["don't zoe", ['bus']],
  ['istanbul cafe', ['cafe', 'kara']],
  ['abc', ['lights', 'field']],
  ['lampen', ['lights']],
  ['sbn-04 7', ['lights']],
  ['karafun', ['kara']],
  ['kv-88214', ['kara']],
  // Only local songs are found by their tags, and never by the host's notes.
  ['closing', ['field']],
  ['quiet', []],
  // No word of it goes over the end of a field.
  ['busZoe', []],
])('"%s" finds %j', (query, ids) => {
  expect(found(query)).toEqual(ids);
});

test.each([
  ['duets', ['bus']],
  ['review', ['cafe']],
  ['missing-artist', ['cafe', 'field']],
  ['explicit', ['cafe']],
  ['uncertain', ['kara']],
] as const)('the filter "%s" keeps %j', (filter, ids) => {
  expect(found('', 'import-oldest', filter)).toEqual(ids);
});

test.each([
  ['import-newest', ['field', 'kara', 'lights', 'cafe', 'bus']],
  ['title-asc', ['kara', 'cafe', 'bus', 'lights', 'field']],
  ['title-desc', ['field', 'lights', 'bus', 'cafe', 'kara']],
  // Without an artist last, both ways.
  ['artist-asc', ['kara', 'lights', 'bus', 'cafe', 'field']],
  ['artist-desc', ['bus', 'lights', 'kara', 'field', 'cafe']],
  ['date-desc', ['kara', 'cafe', 'bus', 'lights', 'field']],
])('sorted by "%s": %j', (sort, ids) => {
  // No sort is called "date-desc" in libraryView, so it falls back to the order of "title-asc".
  expect(found('', sort)).toEqual(ids);
});

test('tags are the host’s own business', () => {
  // The same word finds "field" in the table above, through its tag alone.
  expect(found('closing', 'import-oldest', 'all', false)).toEqual([]);
});
