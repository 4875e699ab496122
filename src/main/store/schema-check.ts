/*
 * Decides whether an open SQLite database is a show of a schema version that the program knows,
 * and throws when it isn't. The version comes from the file itself and settles which tables and
 * columns must be there. Tables are compared with `SHOW_TABLES` first, and the row checks follow,
 * because their queries name columns that the table check has just confirmed. The set of table
 * names found goes from the table check to the row checks, so that they can pass over tables that
 * an earlier version lacks. The stored show is read last.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { ShowState } from '../../domain/show/state.ts';
import { isMissingSongStatus } from '../../domain/songs/missing-song.ts';
import { Refusal } from '../../shared/refusal.ts';
import { numberOf } from './row-values.ts';
import { columnsOf, SHOW_SCHEMA_VERSION, SHOW_TABLES, type ShowTable, type TableDefinition } from './schema.ts';
import { storedShow } from './stored-show.ts';

/**
 * SQLite gives 0 for a file in which no version was ever set, so 0 means "claims nothing" to the
 * callers below.
 */
export function schemaVersion(db: DatabaseSync): number {
  return numberOf(db.prepare('PRAGMA user_version').get()?.user_version);
}

/** The check of a snapshot or backup. */
export function inspectShowSchema(db: DatabaseSync): number {
  const version = backupVersion(db);
  // At version 0 absent tables are tolerated; from 1 on each table of that version is required.
  validateExisting(db, version > 0, version);
  return version;
}

/** The part of that check which reads no row. */
export function inspectShowTables(db: DatabaseSync): number {
  const version = backupVersion(db);
  validateTables(db, version > 0, version);
  return version;
}

function backupVersion(db: DatabaseSync): number {
  const version = schemaVersion(db);
  // Both ends are included: with the tables now in `SHOW_TABLES` that is 0 to 11, and 12 or -1 is
  // refused.
  if (version < 0 || version > SHOW_SCHEMA_VERSION) throw new Refusal('Backup schema is unsupported.');
  return version;
}

/** The check of a database that is about to be brought to the current schema. */
export function inspectShowUpgrade(db: DatabaseSync): { readonly current: number; readonly hasShow: boolean } {
  const current = schemaVersion(db);
  if (current < 0 || current > SHOW_SCHEMA_VERSION) {
    throw new Refusal('This show database was created by a newer or unsupported version.');
  }
  validateExisting(db, current > 0, current);
  // A `show_state` table without a row gives `hasShow: false`, just as a database without tables
  // does.
  return { current, hasShow: readShow(db) !== null };
}

/** The show of a database that may still be without any table. */
export function readShow(db: DatabaseSync): ShowState | null {
  return tableNames(db).has('show_state') ? storedShow(db).read() : null;
}

/**
 * Refuses a database that isn't exactly a show of its version. `complete`: it claims that version, so the tables of the
 * version must all be there.
 */
export function validateExisting(db: DatabaseSync, complete: boolean, version = SHOW_SCHEMA_VERSION): void {
  const existing = validateTables(db, complete, version);
  validateReviews(db, existing);
  validateRatings(db, existing);
  validateOrigins(db, existing);
  // This check doesn't ask which tables exist. `complete` and version 10 or later mean that
  // `validateTables` would already have refused a file without them.
  if (complete && version >= 10) validateImportedPlaylists(db);
  if (existing.has('show_state')) validateShow(db, existing);
}

/** Gives the names of those that are there. */
function validateTables(db: DatabaseSync, complete: boolean, version: number): ReadonlySet<unknown> {
  const existing = tableNames(db);
  // A database without any table gets past this line. One that has tables but no `show_state` is
  // refused here, before the loop could call that table missing.
  if (existing.size > 0 && (!existing.has('show_state') || !isUtf8(db))) {
    throw new Refusal('This is not a recognizable show database.');
  }
  for (const table of SHOW_TABLES) {
    // A table that is present is checked even when it is newer than the version. Tables with names
    // unknown to `SHOW_TABLES` are ignored.
    if (existing.has(table.name)) validateTable(db, table, version);
    else if (complete && version >= table.since) {
      throw new Refusal(`Show database table ${table.name} is missing.`);
    }
  }
  return existing;
}

function tableNames(db: DatabaseSync): ReadonlySet<unknown> {
  // Leaves out the tables that SQLite keeps for itself. In GLOB the underscore is a plain
  // character, while LIKE would take it for a wildcard.
  const rows = db.prepare("SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT GLOB 'sqlite_*'").all();
  return new Set(rows.map(({ name }) => name));
}

/** The show is written as bytes, which SQLite takes for text in the encoding of the database. */
function isUtf8(db: DatabaseSync): boolean {
  return db.prepare('PRAGMA encoding').get()?.encoding === 'UTF-8';
}

function validateTable(db: DatabaseSync, table: TableDefinition, version: number): void {
  const columns = db.prepare('SELECT * FROM pragma_table_info(?)').all(table.name);
  const byName = new Map(columns.map((column) => [column.name, column]));
  // `pk` is 0 outside the primary key and otherwise the column's place in it, counted from 1.
  // Sorting by it gives the order of the key, which may differ from the order of the columns.
  const key = columns.filter(({ pk }) => pk !== 0).sort((left, right) => numberOf(left.pk) - numberOf(right.pk));
  // Columns that the schema doesn't know are accepted if an INSERT that leaves them out still
  // works: they must allow null or have a default.
  const isCompatible =
    columnsOf(table).every(({ name, since, definition }) => {
      const column = byName.get(name);
      // A column may be absent only if it came after both the file's version and its table. With a
      // table of version 7 and a column of version 9, a file of version 8 passes (9 > 8) and one
      // of version 9 doesn't.
      if (column === undefined) return since > Math.max(version, table.since);
      // This column changed its rule: it must refuse null below version 5 and must allow it from 5
      // on.
      if (table.name === 'performance_history' && name === 'singer_id') return column.notnull === (version < 5 ? 1 : 0);
      // A file may be stricter than the definition, but not laxer.
      return column.notnull === 1 || !definition.includes('NOT NULL');
    }) &&
    columns.every(
      ({ name, notnull, dflt_value }) =>
        Object.hasOwn(table.columns, String(name)) || notnull === 0 || dflt_value !== null,
    ) &&
    isSameList(
      key.map(({ name }) => name),
      table.key,
    );
  if (!isCompatible) throw new Refusal(`Show database table ${table.name} is incompatible.`);
  if (table.name === 'local_song_ratings') {
    // SQLite keeps a type as it was spelled, hence the upper case. The columns are surely there,
    // as the check above has passed.
    const types = ['fingerprint', 'value', 'updated_at'].map((name) => String(byName.get(name)?.type).toUpperCase());
    if (!isSameList(types, ['TEXT', 'INTEGER', 'TEXT'])) {
      throw new Refusal('Show database local ratings column types are incompatible.');
    }
  }
  validateUniqueIndexes(db, table);
}

function validateUniqueIndexes(db: DatabaseSync, table: TableDefinition): void {
  const credentials = table.name === 'remote_guests' ? ['resume_hash', 'join_id'] : [];
  // For `remote_guests` this gives `id`, `resume_hash` and `join_id`, each alone. Any other unique
  // index could make an ordinary INSERT fail.
  const allowed = [table.key, ...credentials.map((column) => [column])];
  const indexes = db.prepare('SELECT name, partial FROM pragma_index_list(?) WHERE "unique" = 1').all(table.name);
  const covered = indexes.map(({ name, partial }) => {
    const rows = db.prepare('SELECT name FROM pragma_index_info(?) ORDER BY seqno').all(name ?? null);
    const columns = rows.map((row) => row.name);
    // A partial index is refused even on the right columns, since it covers just some of the rows.
    if (partial !== 0 || !allowed.some((list) => isSameList(columns, list))) {
      throw new Refusal(`Show database table ${table.name} has an incompatible unique constraint.`);
    }
    return columns;
  });
  if (!credentials.every((column) => covered.some((columns) => isSameList(columns, [column])))) {
    throw new Refusal('Show database guest credentials lack required uniqueness.');
  }
}

/**
 * Order counts: the same names in another order are another list.
 */
function isSameList(left: readonly unknown[], right: readonly unknown[]): boolean {
  return left.length === right.length && left.every((value, index) => value === right[index]);
}

function validateReviews(db: DatabaseSync, existing: ReadonlySet<unknown>): void {
  if (!existing.has('missing_song_request_reviews')) return;
  // The table check doesn't compare CHECK clauses, so the file may lack the one on `status`.
  const statuses = db.prepare('SELECT DISTINCT status FROM missing_song_request_reviews').all();
  if (!statuses.every(({ status }) => isMissingSongStatus(status))) {
    throw new Refusal('Show database has an invalid missing-song review status.');
  }
  // A null in the list would make NOT IN yield null instead of true and hide orphans, hence `id IS
  // NOT NULL`. Without the table of requests the condition is empty, and any review counts as an
  // orphan.
  const orphans = existing.has('missing_song_requests')
    ? 'WHERE request_id IS NULL OR request_id NOT IN (SELECT id FROM missing_song_requests WHERE id IS NOT NULL)'
    : '';
  if (hasRow(db, `SELECT 1 FROM missing_song_request_reviews ${orphans}`)) {
    throw new Refusal('Show database has orphaned missing-song reviews.');
  }
}

function validateRatings(db: DatabaseSync, existing: ReadonlySet<unknown>): void {
  if (!existing.has('local_song_ratings')) return;
  // Each column's `typeof` is tested, so a null makes the condition false rather than null, and
  // NOT then finds the row.
  const invalid = `SELECT 1 FROM local_song_ratings WHERE NOT (
    typeof(fingerprint) = 'text' AND length(fingerprint) = 64 AND fingerprint NOT GLOB '*[^0-9a-f]*'
    AND typeof(value) = 'integer' AND value BETWEEN 1 AND 10 AND typeof(updated_at) = 'text')`;
  if (hasRow(db, invalid)) throw new Refusal('Show database has an invalid local song rating.');
}

function validateOrigins(db: DatabaseSync, existing: ReadonlySet<unknown>): void {
  if (!existing.has('library_media_origins')) return;
  // Without a `media` table any origin is an orphan.
  const isOrphan = existing.has('media')
    ? 'NOT EXISTS (SELECT 1 FROM media WHERE id = library_media_origins.version_id)'
    : 'TRUE';
  const invalid = `SELECT 1 FROM library_media_origins
    WHERE ${isOrphan} OR typeof(source_path) <> 'text' OR source_path = ''`;
  if (hasRow(db, invalid)) throw new Refusal('Show database has an invalid library media origin.');
}

function validateImportedPlaylists(db: DatabaseSync): void {
  const playlists = db.prepare('SELECT id, name FROM imported_playlists').all();
  // The seeded playlist must exist, while a database without any items passes.
  const isValid =
    playlists.some(({ id }) => id === 'imported-other') &&
    playlists.every(({ id, name }) => typeof id === 'string' && isPlaylistName(name)) &&
    !hasRow(
      db,
      `SELECT 1 FROM imported_playlist_items AS item
        WHERE NOT EXISTS (SELECT 1 FROM imported_playlists WHERE id = item.playlist_id)
          OR NOT EXISTS (SELECT 1 FROM media WHERE id = item.version_id)`,
    );
  if (!isValid) throw new Refusal('Show database has an invalid imported playlist.');
}

/** Rows that every database holds from the beginning. */
const SEEDED: Partial<Record<ShowTable, string>> = {
  playlists: "WHERE id IS NOT 'kj-picks'",
  imported_playlists: "WHERE id IS NOT 'imported-other'",
};

function validateShow(db: DatabaseSync, existing: ReadonlySet<unknown>): void {
  // Whether a show that can be read also keeps the rules of its version is asked in `inspectShow`,
  // not here.
  if (storedShow(db).read() !== null) return;
  if (hasRow(db, 'SELECT 1 FROM show_state')) throw new Refusal('Show database state is missing.');
  for (const { name } of SHOW_TABLES) {
    // Without a show, the other tables may hold nothing but their seeded rows. `IS NOT` also finds
    // a row whose id is null, which `<>` would miss.
    if (existing.has(name) && hasRow(db, `SELECT 1 FROM ${name} ${SEEDED[name] ?? ''}`)) {
      throw new Refusal('Show database state is missing while other show data exists.');
    }
  }
}

function isPlaylistName(value: unknown): boolean {
  // Spaces at the ends don't count towards the 100.
  return typeof value === 'string' && value.trim() !== '' && value.trim().length <= 100;
}

function hasRow(db: DatabaseSync, query: string): boolean {
  // The limit is appended, so a query passed in must not end with one of its own.
  return db.prepare(`${query} LIMIT 1`).get() !== undefined;
}
