import type { DatabaseSync } from 'node:sqlite';
import { Refusal } from '../../shared/refusal.ts';
import { columnsOf, SHOW_TABLES, type TableDefinition } from './schema.ts';

/** The file is a show database, but what it holds can't be read as one any more. */
export class DamagedShow extends Refusal {}

export const DAMAGED = 'The show database is damaged.';

/** Finds in a database of the current schema what would otherwise fail in the middle of the show. */
export function refuseDamage(db: DatabaseSync): void {
  if (db.prepare('PRAGMA quick_check(1)').get()?.quick_check !== 'ok') throw new DamagedShow(DAMAGED);
  refuseOtherTypes(db);
}

/** SQLite reads a row whose bytes have changed as long as its lengths fit. */
export function refuseOtherTypes(db: DatabaseSync): void {
  if (SHOW_TABLES.some((table) => hasOtherTypes(db, table))) throw new DamagedShow(DAMAGED);
}

function hasOtherTypes(db: DatabaseSync, table: TableDefinition): boolean {
  const others = columnsOf(table).map(({ name, definition }) => {
    const [type = ''] = definition.toLowerCase().split(' ');
    return `typeof(${name}) NOT IN ('${type}'${definition.includes('NOT NULL') ? '' : ", 'null'"})`;
  });
  return db.prepare(`SELECT 1 FROM ${table.name} WHERE ${others.join(' OR ')} LIMIT 1`).get() !== undefined;
}
