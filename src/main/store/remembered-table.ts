import type { DatabaseSync, SQLOutputValue } from 'node:sqlite';
import type { ShowTable } from './schema.ts';

export type Row = Readonly<Record<string, SQLOutputValue>>;

/** Tells of each row that is written or deleted on this connection, by any statement. One listener a table. */
export function watchTable(db: DatabaseSync, table: ShowTable, written: (rowId: number) => void): void {
  const note = `qmr_wrote_${table}`;
  // Else a row that "OR REPLACE" takes away would go unnoticed.
  db.exec('PRAGMA recursive_triggers = ON');
  db.function(note, (rowId) => {
    written(Number(rowId));
    return null;
  });
  for (const [event, row] of [
    ['INSERT', 'new'],
    ['UPDATE', 'new'],
    ['DELETE', 'old'],
  ]) {
    db.exec(
      `CREATE TEMP TRIGGER IF NOT EXISTS ${note}_${event} AFTER ${event} ON main.${table}
        BEGIN SELECT ${note}(${row}.rowid); END`,
    );
  }
}

/**
 * Gives all rows of a table in the order in which they came. Only those are read again that were written to: the
 * others stay the same objects.
 */
export function rememberTable<Item>(
  db: DatabaseSync,
  table: ShowTable,
  read: (row: Row) => Item,
): () => readonly Item[] {
  /** By row id, with gaps. SQLite gives the ids of the last rows anew when those are deleted. */
  const items: Item[] = [];
  const written = new Set<number>();
  let list: readonly Item[] | null = null;

  // Before the first reading, tens of thousands may be written that it will find anyway.
  watchTable(db, table, (rowId) => list && written.add(rowId));
  const readAll = db.prepare(`SELECT rowid AS row_id, * FROM ${table} ORDER BY rowid`);
  const readWritten = db.prepare(
    `SELECT rowid AS row_id, * FROM ${table} WHERE rowid IN (SELECT value FROM json_each(?)) ORDER BY rowid`,
  );

  return () => {
    // What a transaction has written may still be taken back.
    if (db.isTransaction) return readAll.all().map(read);
    if (list && written.size === 0) return list;
    const rows = list ? readWritten.all(JSON.stringify([...written])) : readAll.all();
    for (const row of rows) {
      const rowId = Number(row.row_id);
      items[rowId] = read(row);
      written.delete(rowId);
    }
    for (const rowId of written) delete items[rowId];
    written.clear();
    // Leaves out the gaps.
    list = Object.values(items);
    return list;
  };
}
