import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { activeLibrarySort, compareLibrarySortValues } from '../../../../src/domain/library/result-sort.ts';
import type { CellValue } from './result-columns.ts';

/** By one column; rows without a value come last, and those with the same one keep their order. */
export function sortResults(
  rows: readonly SearchResultRow[],
  sort: string,
  cellOf: (column: string, row: SearchResultRow) => CellValue,
): readonly SearchResultRow[] {
  const active = activeLibrarySort(sort);
  if (!active) return rows;
  return rows
    .map((row) => ({ row, value: cellOf(active.field, row) }))
    .sort((one, other) => compareLibrarySortValues(one.value, other.value, active.direction))
    .map(({ row }) => row);
}
