import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { compareLibrarySortValues, type LibraryFieldSort } from '../../../../src/domain/library/result-sort.ts';
import { createTextOrder, type TextOrder } from '../../../../src/domain/library/text-order.ts';
import { type CellValue, cellReader, isUnsure } from './result-columns.ts';

type FileNames = Readonly<Record<string, string>>;

const orders = new Map<string, TextOrder>();

/** The order of all texts that a column was sorted by so far. */
export function textOrderOf(column: string): TextOrder {
  const order = orders.get(column) ?? createTextOrder();
  orders.set(column, order);
  return order;
}

/** What stands in one column, as far as it is known without the songs' files. */
export function cellsOf(column: string, rows: readonly SearchResultRow[], fileNames: FileNames): readonly CellValue[] {
  const read = cellReader(column);
  return rows.map((row) => read(row, null, fileNames));
}

/** Of the local songs whose file has to be asked. */
export function unsureSongs(
  column: string,
  rows: readonly SearchResultRow[],
  cells: readonly CellValue[],
  fileNames: FileNames,
): readonly string[] {
  const isAsked = ({ id, resultProvider }: SearchResultRow, place: number) =>
    isUnsure(column, cells[place] ?? null) && resultProvider === 'local' && fileNames[id] !== undefined;
  return rows.filter(isAsked).map(({ id }) => id);
}

/** By what one column says of them; rows without a value come last, and those with the same one keep their order. */
export function sortResults(
  rows: readonly SearchResultRow[],
  cells: readonly CellValue[],
  sort: LibraryFieldSort,
): readonly SearchResultRow[] {
  if (!cells.some((cell) => typeof cell === 'number')) return sortByTexts(rows, cells.map(textOf), sort);
  return cells
    .map((cell, place) => ({ cell, place }))
    .sort((one, other) => compareLibrarySortValues(one.cell, other.cell, sort.direction))
    .flatMap(({ place }) => rows[place] ?? []);
}

const textOf = (cell: CellValue): string => (cell === null ? '' : String(cell));

/** What `compareLibrarySortValues` makes of texts, for tens of thousands of them at every key press. */
function sortByTexts<Row>(
  rows: readonly Row[],
  texts: readonly string[],
  { field, direction }: LibraryFieldSort,
): readonly Row[] {
  const places = textOrderOf(field).placesOf(texts);
  const last = places.size;
  // One number a row, its own place in the list included: numbers alone are sorted at once.
  const keys = Float64Array.from(texts, (text, index) => {
    const place = places.get(text) ?? last;
    const rank = text.trim() === '' ? last : direction === 'asc' ? place : last - 1 - place;
    return rank * rows.length + index;
  }).sort();
  return Array.from(keys, (key) => rows[key % rows.length] as Row);
}
