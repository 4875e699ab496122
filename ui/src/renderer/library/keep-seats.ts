import { resultIdentity, type SearchResultRow } from '../../../../src/domain/library/result-row.ts';

/** Where songs stood that were found outside the library: each after this one. Null: it was the first. */
export type Seats = Map<string, string | null>;

/**
 * The library's own songs stand elsewhere than those that were found outside. One that the host takes in while he looks at
 * it stays where it was. `seats` remembers the rows that are given back.
 */
export function keepSeats(rows: readonly SearchResultRow[], seats: Seats): readonly SearchResultRow[] {
  const isTakenIn = (row: SearchResultRow) =>
    row.persisted && row.source !== undefined && seats.has(resultIdentity(row));
  const takenIn = seats.size === 0 ? [] : rows.filter(isTakenIn);
  const seated = takenIn.length === 0 ? rows : seat(takenIn, rows, seats);
  let before: SearchResultRow | null = null;
  for (const row of seated) {
    if (!row.persisted) seats.set(resultIdentity(row), before && resultIdentity(before));
    before = row;
  }
  return seated;
}

function seat(takenIn: readonly SearchResultRow[], rows: readonly SearchResultRow[], seats: Seats) {
  const waiting = new Map(takenIn.map((row) => [seats.get(resultIdentity(row)) ?? null, row]));
  const seated: SearchResultRow[] = [];
  const follow = (before: string | null) => {
    for (let next = waiting.get(before); next; next = waiting.get(resultIdentity(next))) seated.push(next);
  };
  follow(null);
  const others = new Set(takenIn);
  for (const row of rows) {
    if (others.has(row)) continue;
    seated.push(row);
    follow(resultIdentity(row));
  }
  // The one before it has gone.
  const found = new Set(seated);
  return [...seated, ...takenIn.filter((row) => !found.has(row))];
}
