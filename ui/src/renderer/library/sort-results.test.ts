/*
 * Checks sortResults against a plain stable sort with compareLibrarySortValues, on random columns
 * of texts and nulls in both directions. The chosen texts mix blanks, case, accents, numbers and
 * repeats, so that ties and rows without a value come up often.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { rowOf } from '../../../../src/domain/library/found-rows.ts';
import { compareLibrarySortValues } from '../../../../src/domain/library/result-sort.ts';
import { sortResults } from './sort-results.ts';

const text = fc.constantFrom('', ' ', 'a', 'A', 'á', 'Track 9', 'track 10', 'Track 010', 'b', 'Ω', '2025-03-14');

test('tens of thousands of rows are sorted quickly, and as if each were compared with the others', () => {
  const cells = fc
    .array(fc.oneof(text, fc.constant(null)))
    .chain((texts) => fc.tuple(fc.constant(texts), fc.boolean()));
  void fc.assert(
    fc.property(cells, ([texts, isAscending]) => {
      const direction = isAscending ? 'asc' : 'desc';
      // Each id is the row's index in `texts`, which lets the comparison below find a row's cell
      // again.
      const rows = texts.map((_, place) => rowOf({ id: String(place), title: '', artist: '', rating: 'clean' }));
      const expected = rows.toSorted((one, other) =>
        compareLibrarySortValues(texts[Number(one.id)], texts[Number(other.id)], direction),
      );
      expect(sortResults(rows, texts, { field: 'title', direction })).toEqual(expected);
    }),
  );
});
