import { isRecord } from './record.ts';

/*
 * How an immutable record became another, as plain data. What is the same in both doesn't appear in it, so a large record
 * with one changed row has a small change. Only parts that are other objects (`===`) are looked into.
 */

export type Change =
  | { readonly is: 'same' }
  | { readonly is: 'new'; readonly value: unknown }
  | {
      readonly is: 'record';
      /** How the list of member names changed. */
      readonly names: Change;
      readonly members: Readonly<Record<string, Change>>;
    }
  | { readonly is: 'list'; readonly pieces: readonly Piece[] };

type Piece =
  /** Rows that stayed as they were: the first one's place in the earlier list, and how many. */
  | { readonly from: number; readonly count: number }
  /** A row that was changed; its place in the earlier list. */
  | { readonly from: number; readonly change: Change }
  | { readonly rows: readonly unknown[] };

const same: Change = { is: 'same' };

export function findChange(before: unknown, after: unknown): Change {
  if (before === after) return same;
  if (Array.isArray(before) && Array.isArray(after)) return findRowChanges(before, after);
  if (isRecord(before) && isRecord(after)) return findMemberChanges(before, after);
  return { is: 'new', value: after };
}

function findMemberChanges(
  before: Readonly<Record<string, unknown>>,
  after: Readonly<Record<string, unknown>>,
): Change {
  const nameList = Object.keys(after).filter((name) => after[name] !== undefined);
  const namesBefore = Object.keys(before).filter((name) => before[name] !== undefined);
  const members: [string, Change][] = [];
  for (const name of nameList) {
    const change = findChange(Object.hasOwn(before, name) ? before[name] : undefined, after[name]);
    if (change.is !== 'same') members.push([name, change]);
  }
  const names = findRowChanges(namesBefore, nameList);
  return names.is === 'same' && members.length === 0
    ? same
    : { is: 'record', names, members: Object.fromEntries(members) };
}

function findRowChanges(before: readonly unknown[], after: readonly unknown[]): Change {
  const pieces = findPieces(before, after);
  const [first] = pieces;
  const isSame = first ? 'count' in first && first.from === 0 && first.count === after.length : true;
  return isSame && before.length === after.length ? same : { is: 'list', pieces };
}

function findPieces(before: readonly unknown[], after: readonly unknown[]): readonly Piece[] {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && before[start] === after[start]) start++;
  let end = 0;
  while (end < shorter - start && before[before.length - 1 - end] === after[after.length - 1 - end]) end++;

  const pieces: Piece[] = [];
  keepRows(pieces, 0, start);
  findMiddlePieces(pieces, before, start, before.length - end, after.slice(start, after.length - end));
  keepRows(pieces, before.length - end, end);
  return pieces;
}

function keepRows(pieces: Piece[], from: number, count: number): void {
  if (count === 0) return;
  const last = pieces.at(-1);
  if (last && 'count' in last && last.from + last.count === from) {
    pieces[pieces.length - 1] = { from: last.from, count: last.count + count };
  } else {
    pieces.push({ from, count });
  }
}

/** Rows may have moved. A row that is new as an object is told apart from a changed one by its `id`, or by its place. */
function findMiddlePieces(
  pieces: Piece[],
  before: readonly unknown[],
  start: number,
  end: number,
  after: readonly unknown[],
): void {
  const placeOf = new Map<unknown, number>();
  const placeOfId = new Map<unknown, number>();
  for (let place = start; place < end; place++) {
    const row = before[place];
    placeOf.set(row, place);
    if (isRecord(row) && row.id !== undefined) placeOfId.set(row.id, place);
  }
  let newRows: unknown[] = [];
  for (const [index, row] of after.entries()) {
    const place = placeOf.get(row);
    if (place !== undefined) {
      keepRows(pieces, place, 1);
      continue;
    }
    const earlier = isRecord(row) && row.id !== undefined ? placeOfId.get(row.id) : start + index;
    const change = earlier === undefined || earlier >= end ? null : findChange(before[earlier], row);
    const last = pieces.at(-1);
    if (earlier !== undefined && change?.is === 'same') {
      keepRows(pieces, earlier, 1);
    } else if (earlier !== undefined && change !== null && change.is !== 'new') {
      pieces.push({ from: earlier, change });
    } else if (last && 'rows' in last) {
      newRows.push(row);
    } else {
      newRows = [row];
      pieces.push({ rows: newRows });
    }
  }
}

/**
 * The later record, made from the earlier one, with the unchanged parts identical. Windows get this function as source
 * text, so it uses nothing but its arguments and the language itself.
 */
export function applyChange(before: unknown, change: Change): unknown {
  if (change.is === 'same') return before;
  if (change.is === 'new') return change.value;
  if (change.is === 'list') {
    const earlier = before as readonly unknown[];
    const rows: unknown[] = [];
    for (const piece of change.pieces) {
      if ('rows' in piece) for (const row of piece.rows) rows.push(row);
      else if ('change' in piece) rows.push(applyChange(earlier[piece.from], piece.change));
      else for (let place = piece.from; place < piece.from + piece.count; place++) rows.push(earlier[place]);
    }
    return rows;
  }
  const earlier = before as Readonly<Record<string, unknown>>;
  const names = applyChange(Object.keys(earlier), change.names) as readonly string[];
  return Object.fromEntries(
    names.map((name) => {
      const member = Object.hasOwn(change.members, name) ? change.members[name] : undefined;
      return [
        name,
        member ? applyChange(Object.hasOwn(earlier, name) ? earlier[name] : undefined, member) : earlier[name],
      ];
    }),
  );
}
