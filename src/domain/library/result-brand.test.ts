/*
 * Checks what a song's row says of its brand, from the parsing of a single code up to browsing by
 * brand. The helpers `song` and `video` build rows that differ in few facts, and the tests read
 * them with the four column functions together. The last two tests follow such a row into a browse
 * facet, then into matches and into the filters for the community catalog.
 */
import { expect, test } from 'vitest';
import { browseFacetFor, browseFiltersOf, matchesBrowseFacet } from './browse-facet.ts';
import { rowOf } from './found-rows.ts';
import type { LibraryMediaDetails } from './media-details.ts';
import { brandCodeOf, brandNameOf, catalogNumberOf, parseBrandTrackCode, trackNumberOf } from './result-brand.ts';
import type { LibraryResult } from './result-row.ts';

// A text with a space passes only as a known brand or before a number: "party tyme" does, "two
// words" doesn't. "AB-12-34" is split at its last hyphen, and "123-4" fails because its prefix has
// no letter.
test.each([
  ['kv', { code: 'KV' }],
  ['SF-0123', { code: 'SF', trackNumber: '0123' }],
  ['party tyme', { code: 'PT' }],
  ['AB-12-34', { code: 'AB-12', trackNumber: '34' }],
  ['sbn_7', { code: 'SBN', trackNumber: '7' }],
  ['sbn', { code: 'SBN' }],
  ['123-4', null],
  ['two words', null],
  ['', null],
  [undefined, null],
])('"%s" is %j', (text, code) => {
  expect(parseBrandTrackCode(text)).toEqual(code);
});

const song = (rest: Partial<LibraryResult>) =>
  rowOf({ id: 'song', title: 'Fog', artist: 'Ida Pell', rating: 'clean', ...rest });
/**
 * Without a slug the spread adds nothing, so the source has no `brandSlug` key at all.
 */
const video = (rest: Partial<LibraryResult>, brandSlug?: string) =>
  song({ source: { provider: 'youtube', videoId: 'abcdefghijk', ...(brandSlug && { brandSlug }) }, ...rest });

// The expected cells are code, name, track number and catalog number. "SBN" has no known name, so
// that cell stays empty. "PTK-9" is shown as written although its code becomes "PT", and a track
// number without a code makes no catalog number.
test.each<[string, Partial<LibraryResult>, LibraryMediaDetails | null, string[]]>([
  ['its code', { djCode: 'SF-0123' }, null, ['SF', 'Sunfly', '0123', 'SF-0123']],
  ['its file before its code', { djCode: 'SF-1' }, { filenameDjCode: 'SBN-7' }, ['SBN', '', '7', 'SBN-7']],
  ['the number in its tags', { djCode: 'SF-1' }, { djCatalogNumber: 'PTK-9' }, ['PT', 'Party Tyme', '9', 'PTK-9']],
  ['what was captured', { metadataFields: [{ name: 'Brand', value: 'ptk' }] }, null, ['PT', 'Party Tyme', '', '']],
  ['nothing', { trackNumber: '4' }, null, ['', '', '4', '']],
])('a local song with %s', (_what, rest, details, expected) => {
  const row = song(rest);
  expect([brandCodeOf, brandNameOf, trackNumberOf, catalogNumberOf].map((read) => read(row, details))).toEqual(
    expected,
  );
});

test('songs of other sources have the brand of their source or catalog', () => {
  const read = (row: ReturnType<typeof song>) =>
    [brandCodeOf, brandNameOf, trackNumberOf, catalogNumberOf].map((cell) => cell(row, null));
  // The song's id at the provider serves as its track number, and "KV-88" is made from it.
  expect(read(song({ source: { provider: 'karafun', catalog: 'catalog', songId: '88' } }))).toEqual([
    'KV',
    'KaraFun',
    '88',
    'KV-88',
  ]);
  const community = { catalogBrandCode: 'ODK', catalogBrandName: 'Oddkey', catalogNumber: 'ODK-1180' };
  expect(read(video(community, 'oddkey'))).toEqual(['ODK', 'Oddkey', '1180', 'ODK-1180']);
  // With neither code nor name, the slug stands in as the name, but not as a code.
  expect(read(video({}, 'oddkey'))).toEqual(['', 'oddkey', '', '']);
  expect(read(video({}))).toEqual(['', '', '', '']);
});

test('browsing finds whatever has the artist or the brand, however it is written', () => {
  const zoe = song({ artist: ' ZOË  quill' });
  // Case, accents and surplus spaces don't count, but the whole name must agree: "Zoe" alone
  // doesn't match.
  expect(matchesBrowseFacet({ kind: 'artist', label: 'Zoe Quill' }, zoe, null)).toBe(true);
  expect(matchesBrowseFacet({ kind: 'artist', label: 'Zoe' }, zoe, null)).toBe(false);

  const facet = browseFacetFor(song({ djCode: 'SF-1' }), null);
  expect(facet).toEqual({ kind: 'brand', label: 'Sunfly', brand: 'SF', selectedId: 'song' });
  // Narrows the type for the lines below; the expectation above has already failed if there is no
  // facet.
  if (!facet) return;
  const other = (rest: Partial<LibraryResult>) => song({ id: 'other', ...rest });
  // The code is written as a name here and still leads to "SF".
  expect(matchesBrowseFacet(facet, other({ djCode: 'sunfly store' }), null)).toBe(true);
  expect(matchesBrowseFacet(facet, other({}), { djCatalogNumber: 'SF-2' })).toBe(true);
  expect(matchesBrowseFacet(facet, other({ djCode: 'PT-1' }), null)).toBe(false);
  // The song that was pressed stays, also when nothing is known of its file any more.
  expect(matchesBrowseFacet(facet, song({}), null)).toBe(true);
});

test('the community catalog is asked for a brand by its slug, or by all names that it may have there', () => {
  // Flattens the filters to their bare values, so the test fixes which names are asked for and in
  // which order, not under which keys.
  const asked = (row: ReturnType<typeof song>) => browseFiltersOf(browseFacetFor(row, null)).flatMap(Object.values);
  // A slug is enough by itself: the code and name of the same row are not asked for.
  expect(asked(video({ catalogBrandCode: 'ODK', catalogBrandName: 'Oddkey' }, 'oddkey'))).toEqual(['oddkey']);
  expect(asked(song({ djCode: 'SF-1' }))).toEqual(['SF', 'Sunfly', 'sunfly']);
  const metadataFields = [{ name: 'Brand', value: 'Sing Parlour' }];
  expect(asked(song({ djCode: 'SP-1', metadataFields }))).toEqual(['SP', 'sing-parlour']);
  expect(asked(song({}))).toEqual([]);
});
