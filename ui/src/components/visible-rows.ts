/** Where each row of a long list lies, in pixels from the first. */
export interface RowPlaces {
  readonly count: number;
  readonly height: number;
  top(index: number): number;
  /** The row at this height; the nearest one beyond the ends. */
  at(offset: number): number;
}

/** What tells the row from all others, wherever it lies; undefined: there is no such row. */
export type RowId = (index: number) => string | undefined;

/** Where the row lies now, looked for from its last place on; null: it has gone. */
export function findRow(rowId: RowId, count: number, id: string | undefined, last: number): number | null {
  if (id === undefined) return null;
  for (let away = 0; away <= Math.max(last, count - 1 - last); away += 1) {
    if (last + away < count && rowId(last + away) === id) return last + away;
    if (last - away >= 0 && last - away < count && rowId(last - away) === id) return last - away;
  }
  return null;
}

export function evenRows(count: number, rowHeight: number): RowPlaces {
  return {
    count,
    height: count * rowHeight,
    top: (index) => index * rowHeight,
    at: (offset) => clampRow(Math.floor(offset / rowHeight), count),
  };
}

export function unevenRows(heights: readonly number[]): RowPlaces {
  const tops = new Float64Array(heights.length + 1);
  for (const [index, height] of heights.entries()) tops[index + 1] = (tops[index] ?? 0) + height;
  return {
    count: heights.length,
    height: tops[heights.length] ?? 0,
    top: (index) => tops[index] ?? 0,
    at(offset) {
      let [first, last] = [0, heights.length - 1];
      while (first < last) {
        const middle = (first + last + 1) >> 1;
        if ((tops[middle] ?? 0) <= offset) first = middle;
        else last = middle - 1;
      }
      return clampRow(first, heights.length);
    },
  };
}

export const heightOfRow = (places: RowPlaces, index: number): number =>
  (index + 1 < places.count ? places.top(index + 1) : places.height) - places.top(index);

/** The rows to draw: what is seen, half as much above and below, and those that are kept wherever they lie. */
export function rowsToDraw(
  places: RowPlaces,
  seen: { readonly top: number; readonly height: number },
  kept: readonly (number | null)[],
): readonly number[] {
  if (places.count === 0) return [];
  const beyond = seen.height / 2;
  const first = places.at(seen.top - beyond);
  const last = places.at(seen.top + seen.height + beyond);
  const rows = new Set(Array.from({ length: last - first + 1 }, (_, place) => first + place));
  for (const row of kept) if (row !== null && row < places.count) rows.add(row);
  return [...rows].sort((one, other) => one - other);
}

function clampRow(index: number, count: number): number {
  return Math.max(0, Math.min(index, count - 1));
}
