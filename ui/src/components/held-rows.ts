import { heightOfRow, type RowId, type RowPlaces, unevenRows } from './visible-rows.ts';

/** The places of a list on the page. A row that has gone may have left its place empty, and a new one may wait. */
export interface ShownRows {
  readonly places: RowPlaces;
  /** Who stands at this place, or did before he went. */
  readonly idAt: RowId;
  /** Null: the place is empty. */
  rowAt(place: number): number | null;
  /** Null: the row isn't shown yet. */
  placeOf(row: number): number | null;
}

export function asTheyAre(places: RowPlaces, rowId: RowId): ShownRows {
  return { places, idAt: rowId, rowAt: (place) => place, placeOf: (row) => row };
}

/**
 * All rows where they were seen before the list changed, and as high. Whoever comes after the last of them is shown at
 * once if the list may grow, the others wait.
 */
export function holdRows(before: ShownRows, places: RowPlaces, rowId: RowId, mayGrow: boolean): ShownRows {
  const ids = Array.from({ length: before.places.count }, (_, place) => before.idAt(place));
  const placesById = new Map<string | undefined, number>();
  for (const [place, id] of ids.entries()) placesById.set(id, place);
  const rows = ids.map((): number | null => null);
  const placesOf: (number | null)[] = [];
  let end = 0;
  for (let row = 0; row < places.count; row += 1) {
    const place = placesById.get(rowId(row)) ?? null;
    placesOf.push(place);
    if (place === null) continue;
    rows[place] = row;
    end = row + 1;
  }
  // Another list, or nobody is left whom a hand could want.
  if (end === 0) return asTheyAre(places, rowId);
  for (let row = end; mayGrow && row < places.count; row += 1) {
    placesOf[row] = rows.length;
    rows.push(row);
    ids.push(rowId(row));
  }
  const { count: known } = before.places;
  const held = unevenRows(
    rows.map((_, place) =>
      place < known ? heightOfRow(before.places, place) : heightOfRow(places, end + place - known),
    ),
  );
  const isMoved = rows.some((row, place) => row !== place || held.top(place) !== places.top(place));
  if (!isMoved && held.height === places.height) return asTheyAre(places, rowId);
  return shownRows(held, ids, rows, placesOf);
}

/** Functions made above would keep `before`, and with it all that was seen since the hand came. */
function shownRows(
  places: RowPlaces,
  ids: readonly (string | undefined)[],
  rows: readonly (number | null)[],
  placesOf: readonly (number | null)[],
): ShownRows {
  return {
    places,
    idAt: (place) => ids[place],
    rowAt: (place) => rows[place] ?? null,
    placeOf: (row) => placesOf[row] ?? null,
  };
}
