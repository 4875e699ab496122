/*
 * Brings a show database to the current schema inside one write transaction: older tables first,
 * then the rows that build on them, the remaining tables and columns, a validation and last the
 * version number. A history table that still demands a singer is rebuilt under another name and
 * then takes the old one's place.
 */
import type { DatabaseSync } from 'node:sqlite';
import { KJ_PICKS_ID } from '../../domain/library/collections.ts';
import { backfillImportedPlaylists, ensureImportedPlaylists } from './imported-playlists.ts';
import { ensurePlaylistActivity } from './playlist-activity.ts';
import { textOf } from './row-values.ts';
import {
  addLaterColumns,
  columnsOf,
  createShowTables,
  PERFORMANCE_HISTORY,
  SHOW_SCHEMA_VERSION,
  SHOW_TABLES,
  tableBody,
} from './schema.ts';
import { inspectShowUpgrade, validateExisting } from './schema-check.ts';
import { seedSongHistory } from './song-history.ts';
import { storedShow } from './stored-show.ts';

/** Checks a show database and brings it to the current schema, or leaves it as it was. */
export function migrateShowSchema(db: DatabaseSync): void {
  // The version is read inside the same transaction as the steps that rely on it.
  storedShow(db).transaction(() => migrateReservedShowSchema(db, inspectShowUpgrade(db).current));
}

/** The migration inside a write transaction that its caller holds. `current`: the version the database has now. */
export function migrateReservedShowSchema(db: DatabaseSync, current: number): void {
  if (!db.isTransaction) throw new Error('Show schema changes require a write transaction.');
  if (current === SHOW_SCHEMA_VERSION) return;
  // The steps below write to these tables, so they must stand first.
  createShowTables(
    db,
    SHOW_TABLES.filter(({ since }) => since < 10).map(({ name }) => name),
  );
  db.prepare("INSERT OR IGNORE INTO playlists (id, name, singer_id) VALUES (?, 'KJ Picks', NULL)").run(KJ_PICKS_ID);
  allowHistoryWithoutSinger(db);
  if (current < 7) seedSongHistory(db);
  if (current < 10) {
    ensureImportedPlaylists(db);
    backfillImportedPlaylists(db);
  }
  ensurePlaylistActivity(db);
  createShowTables(
    db,
    SHOW_TABLES.map(({ name }) => name),
  );
  for (const table of SHOW_TABLES) addLaterColumns(db, table);
  // Comes before the version is set, because a database with the current number skips all these
  // steps next time.
  validateExisting(db, true);
  db.exec(`PRAGMA user_version = ${SHOW_SCHEMA_VERSION}`);
}

/** SQLite can't take a NOT NULL away: the table is built anew, with its rows in their order. */
function allowHistoryWithoutSinger(db: DatabaseSync): void {
  const singer = db.prepare(`SELECT "notnull" FROM pragma_table_info('performance_history') WHERE name = 'singer_id'`);
  if (singer.get()?.notnull === 0) return;
  // Dropping the table takes its indexes and triggers along. Their SQL is kept here and run after
  // the renaming, when the name they refer to means the new table. Automatic indexes have no SQL
  // and are left out.
  const attached = db
    .prepare(
      "SELECT sql FROM sqlite_schema WHERE tbl_name = 'performance_history' AND type <> 'table' AND sql IS NOT NULL ORDER BY type, name",
    )
    .all()
    .map(({ sql }) => textOf(sql));
  // An older table may lack the later columns, and naming a missing one would make the copy fail.
  const columns = columnsOf(PERFORMANCE_HISTORY)
    .filter(({ since }) => since === 1)
    .map(({ name }) => name)
    .join(', ');
  db.exec(`
    CREATE TABLE performance_history_v5 ${tableBody(PERFORMANCE_HISTORY)};
    INSERT INTO performance_history_v5 (${columns}) SELECT ${columns} FROM performance_history ORDER BY rowid;
    DROP TABLE performance_history;
    ALTER TABLE performance_history_v5 RENAME TO performance_history;
  `);
  for (const sql of attached) db.exec(sql);
}
