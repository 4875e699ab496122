/*
 * Checks the choice of columns for song lists and the sorting by them. The tests on columns cover
 * reading a saved choice, refusing a bad one and listing what is on offer. Those on sorting cover
 * the names of sorts, the cycle of clicks on a heading and the comparison of cells.
 */
import { expect, test } from 'vitest';
import { LIBRARY_RESULT_FIELDS, libraryResultFieldOptions, parseLibraryResultFields } from './result-fields.ts';
import { activeLibrarySort, compareLibrarySortValues, isLibraryResultSort, nextLibrarySort } from './result-sort.ts';

test('columns stand in their own order, captured ones behind as chosen', () => {
  const chosen = ['custom:mood', 'code', 'custom:era', 'title', 'custom:catalog number'];
  // "custom:catalog number" has become the built-in column, so it stands among those; the other
  // two keep the order in which they were chosen.
  expect(parseLibraryResultFields(chosen)).toEqual(['title', 'code', 'catalogNumber', 'custom:mood', 'custom:era']);
});

// Null counts as an empty choice and fails for want of a title. "catalogNumber" and
// "custom:catalog number" end up as the same column twice. "custom:Mood" isn't in the lower-case
// form of a key, and the last row has 129 columns, one above the limit.
test.each([
  null,
  ['artist'],
  ['title', 'title'],
  ['title', 'catalogNumber', 'custom:catalog number'],
  ['title', 'custom:artist'],
  ['title', 'custom:dj code'],
  ['title', 'custom:Mood'],
  ['title', 'custom:'],
  ['title', 'constructor'],
  ['title', ...Array.from({ length: 128 }, (_, index) => `custom:${index}`)],
])('columns refused (%#)', (value) => {
  expect(() => parseLibraryResultFields(value)).toThrow(
    'Invalid library result fields. Keep the title field and list each field once.',
  );
});

test('captured fields are offered once, as first written, and stay while chosen', () => {
  // "Mood" and "mood " share a key, so the first spelling becomes the label. "Date Added" has a
  // built-in column and isn't offered again.
  const versions = [
    { metadataFields: [{ name: 'Mood', value: 'Sad' }] },
    {},
    {
      metadataFields: [
        { name: 'mood ', value: 'Glad' },
        { name: 'Date Added', value: '2024' },
      ],
    },
  ];
  const options = libraryResultFieldOptions(versions, ['title', 'custom:mood', 'custom:tempo note']);
  // No version has "tempo note": it is on offer because it is chosen, with a label taken from its
  // id.
  expect(options.slice(LIBRARY_RESULT_FIELDS.length)).toEqual([
    { id: 'custom:mood', label: 'Mood' },
    { id: 'custom:tempo note', label: 'tempo note' },
  ]);
});

test('a sort is a column with its direction, or the order of import', () => {
  // A captured name may itself contain hyphens, so the direction is what follows the last one.
  const sorts = ['import-oldest', 'import-newest', 'date-desc', 'custom:mood-asc', 'custom:a-b-asc'];
  expect(sorts.filter(isLibraryResultSort)).toEqual(sorts);
  expect(['date-up', 'title', '-asc', 'import-asc', '', 7].filter(isLibraryResultSort)).toEqual([]);
  expect(activeLibrarySort('custom:a-b-asc')).toEqual({ field: 'custom:a-b', direction: 'asc' });
  expect(activeLibrarySort('import-oldest')).toBeNull();
});

test('clicks on a heading sort up, down and not at all', () => {
  // Starts with a sort by another column: the first click on "title" begins with "asc" whatever
  // the old direction was. The third falls back to the order of import, the fourth starts anew.
  const clicks = ['artist-asc'];
  for (let click = 0; click < 4; click += 1) clicks.push(nextLibrarySort(clicks.at(-1) ?? '', 'title'));
  expect(clicks).toEqual(['artist-asc', 'title-asc', 'title-desc', 'import-oldest', 'title-asc']);
});

test('numbers sort by value, names by letters and numbers, and empty cells last', () => {
  // Null, a blank text and NaN all count as empty. They stay last in both directions and, being
  // equal, keep their order, as `toSorted` is stable.
  const cells = ['track 10', null, 'Track 9', ' ', 'Éclair', 'eddy', Number.NaN];
  const sorted = (direction: 'asc' | 'desc') => cells.toSorted((a, b) => compareLibrarySortValues(a, b, direction));
  expect(sorted('asc')).toEqual(['Éclair', 'eddy', 'Track 9', 'track 10', null, ' ', Number.NaN]);
  expect(sorted('desc')).toEqual(['track 10', 'Track 9', 'eddy', 'Éclair', null, ' ', Number.NaN]);
  expect([100, 9, 20].toSorted((a, b) => compareLibrarySortValues(a, b, 'desc'))).toEqual([100, 20, 9]);
  // `toBe` tells 0 from -0, so simply negating the result for "desc" would fail here.
  expect(compareLibrarySortValues('É', 'e', 'desc')).toBe(0);
});
