/*
 * Describes the tables of the show database as data and derives the rest from it: the current
 * version number, the type of the table names, and the SQL that creates or extends tables.
 * `columnsOf` brings the two ways of writing a column into one shape, which the SQL builders here
 * and the checks in `schema-check.ts` both read. A file of an earlier version needs both steps,
 * `createShowTables` for absent tables and `addLaterColumns` for absent columns, because creating
 * leaves an existing table untouched.
 */
import type { DatabaseSync } from 'node:sqlite';

type StoredType = 'TEXT' | 'INTEGER' | 'REAL';

/** A column that came after its table: the rows that are there already need a value, too. */
interface LaterColumn {
  /**
   * Must be higher than the `since` of the table. Otherwise the check demands the column from any
   * file that has the table.
   */
  readonly since: number;
  /**
   * SQLite refuses to add a NOT NULL column without a default, so the type admits a bare type or
   * NOT NULL with a default.
   */
  readonly definition: StoredType | `${StoredType} NOT NULL DEFAULT ${string}`;
}

export interface TableDefinition {
  /**
   * Goes into SQL without quotes, as the column names do, so it has to be a plain identifier.
   */
  readonly name: string;
  /** The schema version that brought the table. */
  readonly since: number;
  /**
   * A bare string is a column that came with its table; a `LaterColumn` brings its own version.
   */
  readonly columns: Readonly<Record<string, string | LaterColumn>>;
  /**
   * The order matters: the check compares it place by place with the primary key in the file.
   */
  readonly key: readonly string[];
}

/**
 * The check searches definitions for the very words `NOT NULL`, so their spelling has to stay.
 */
const NOT_NULL_TEXT = 'TEXT NOT NULL';
const NOT_NULL_INTEGER = 'INTEGER NOT NULL';
/**
 * A row that is inserted without this column gets 0.
 */
const FLAG = 'INTEGER NOT NULL DEFAULT 0';

/**
 * `as const` keeps the names as literal types, and `satisfies` still checks the shape. `singer_id`
 * allows null here, while the check expects NOT NULL in files below version 5.
 */
export const PERFORMANCE_HISTORY = {
  name: 'performance_history',
  since: 1,
  columns: {
    generation_id: 'TEXT',
    singer_id: 'TEXT',
    singer: NOT_NULL_TEXT,
    version_id: NOT_NULL_TEXT,
    title: NOT_NULL_TEXT,
    artist: NOT_NULL_TEXT,
    outcome: NOT_NULL_TEXT,
    performed_at: NOT_NULL_TEXT,
  },
  key: ['generation_id'],
} as const satisfies TableDefinition;

/**
 * In the order in which they are checked.
 *
 * To add a table or a column: write it down here, `since` the next version. Databases of earlier versions get it when they
 * are opened. `npm run check` then asks for a mark of the new version: once it stands, that version never changes again.
 */
export const SHOW_TABLES = [
  { name: 'show_state', since: 1, columns: { id: 'INTEGER CHECK (id = 1)', value: NOT_NULL_TEXT }, key: ['id'] },
  { name: 'media', since: 1, columns: { id: 'TEXT', path: NOT_NULL_TEXT, fingerprint: NOT_NULL_TEXT }, key: ['id'] },
  {
    name: 'checkpoint',
    since: 1,
    columns: { id: 'INTEGER CHECK (id = 1)', generation: NOT_NULL_TEXT, position: 'REAL NOT NULL' },
    key: ['id'],
  },
  {
    name: 'missing_song_requests',
    since: 1,
    columns: {
      id: 'TEXT',
      singer: NOT_NULL_TEXT,
      title: NOT_NULL_TEXT,
      artist: NOT_NULL_TEXT,
      created_at: NOT_NULL_TEXT,
    },
    key: ['id'],
  },
  {
    name: 'missing_song_request_reviews',
    since: 2,
    columns: {
      request_id: 'TEXT',
      status: "TEXT NOT NULL CHECK (status IN ('pending', 'reviewing', 'fulfilled', 'declined'))",
      updated_at: NOT_NULL_TEXT,
    },
    key: ['request_id'],
  },
  { name: 'playlists', since: 1, columns: { id: 'TEXT', name: NOT_NULL_TEXT, singer_id: 'TEXT' }, key: ['id'] },
  {
    name: 'playlist_items',
    since: 1,
    columns: { playlist_id: NOT_NULL_TEXT, version_id: NOT_NULL_TEXT },
    key: ['playlist_id', 'version_id'],
  },
  PERFORMANCE_HISTORY,
  {
    name: 'remote_invitations',
    since: 1,
    columns: { token_hash: 'TEXT', show_id: NOT_NULL_TEXT, expires: NOT_NULL_INTEGER, revoked: FLAG },
    key: ['token_hash'],
  },
  {
    name: 'remote_guests',
    since: 1,
    columns: {
      id: 'TEXT',
      singer_id: NOT_NULL_TEXT,
      show_id: NOT_NULL_TEXT,
      resume_hash: 'TEXT NOT NULL UNIQUE',
      resume_expires: NOT_NULL_INTEGER,
      join_id: 'TEXT NOT NULL UNIQUE',
      join_name: NOT_NULL_TEXT,
      join_revision: NOT_NULL_INTEGER,
      revoked: FLAG,
    },
    key: ['id'],
  },
  {
    name: 'remote_invitation_scopes',
    since: 1,
    columns: { token_hash: 'TEXT', scope_id: NOT_NULL_TEXT },
    key: ['token_hash'],
  },
  { name: 'remote_guest_scopes', since: 1, columns: { guest_id: 'TEXT', scope_id: NOT_NULL_TEXT }, key: ['guest_id'] },
  {
    name: 'remote_sessions',
    since: 1,
    columns: {
      token_hash: 'TEXT',
      guest_id: NOT_NULL_TEXT,
      run_id: NOT_NULL_TEXT,
      expires: NOT_NULL_INTEGER,
      revoked: FLAG,
    },
    key: ['token_hash'],
  },
  {
    name: 'remote_receipts',
    since: 1,
    columns: {
      guest_id: NOT_NULL_TEXT,
      command_id: NOT_NULL_TEXT,
      fingerprint: NOT_NULL_TEXT,
      outcome: NOT_NULL_TEXT,
    },
    key: ['guest_id', 'command_id'],
  },
  {
    name: 'remote_missing_song_owners',
    since: 1,
    columns: { request_id: 'TEXT', guest_id: NOT_NULL_TEXT, singer_id: NOT_NULL_TEXT, show_id: NOT_NULL_TEXT },
    key: ['request_id'],
  },
  {
    name: 'local_song_ratings',
    since: 3,
    columns: {
      fingerprint: "TEXT CHECK (length(fingerprint) = 64 AND fingerprint NOT GLOB '*[^0-9a-f]*')",
      value: "INTEGER NOT NULL CHECK (typeof(value) = 'integer' AND value BETWEEN 1 AND 10)",
      updated_at: NOT_NULL_TEXT,
    },
    key: ['fingerprint'],
  },
  { name: 'song_queue_history', since: 7, columns: { identity: NOT_NULL_TEXT }, key: ['identity'] },
  {
    name: 'library_media_origins',
    since: 9,
    columns: { version_id: NOT_NULL_TEXT, source_path: NOT_NULL_TEXT },
    key: ['version_id'],
  },
  { name: 'imported_playlists', since: 10, columns: { id: NOT_NULL_TEXT, name: NOT_NULL_TEXT }, key: ['id'] },
  {
    name: 'imported_playlist_items',
    since: 10,
    columns: { version_id: NOT_NULL_TEXT, playlist_id: NOT_NULL_TEXT },
    key: ['version_id'],
  },
  { name: 'playlist_activity', since: 11, columns: { version_id: NOT_NULL_TEXT }, key: ['version_id'] },
] as const satisfies readonly TableDefinition[];

/**
 * A union of the literal names, so a misspelt table name fails to compile.
 */
export type ShowTable = (typeof SHOW_TABLES)[number]['name'];

/**
 * The highest `since` of any table or column, at present 11 from `playlist_activity`. Writing down
 * a column with `since: 12` raises it to 12 without another edit here.
 */
export const SHOW_SCHEMA_VERSION = Math.max(
  ...SHOW_TABLES.flatMap((table) => [table.since, ...columnsOf(table).map(({ since }) => since)]),
);

interface Column {
  readonly name: string;
  readonly since: number;
  readonly definition: string;
}

/**
 * In `playlists`, `name: 'TEXT NOT NULL'` becomes a column with the table's `since` of 1, while a
 * `LaterColumn` keeps its own. The columns come out in the order in which they are written.
 */
export function columnsOf({ columns, since }: TableDefinition): readonly Column[] {
  return Object.entries(columns).map(([name, column]) =>
    typeof column === 'string' ? { name, since, definition: column } : { name, ...column },
  );
}

/** Creates the tables that are absent and leaves the others as they are. */
export function createShowTables(db: DatabaseSync, names: readonly ShowTable[]): void {
  // Goes through the list rather than through `names`, so the tables are created in the order of
  // the list and a name given twice does no harm.
  for (const table of SHOW_TABLES) {
    if (names.includes(table.name)) db.exec(`CREATE TABLE IF NOT EXISTS ${table.name} ${tableBody(table)}`);
  }
}

/** Gives a table of an earlier version the columns that it has by now. */
export function addLaterColumns(db: DatabaseSync, table: TableDefinition): void {
  // Asks the file itself which columns it has, not its version, so a second run finds nothing left
  // to add.
  const present = new Set(
    db
      .prepare('SELECT name FROM pragma_table_info(?)')
      .all(table.name)
      .map(({ name }) => name),
  );
  for (const { name, definition } of columnsOf(table)) {
    // SQLite puts an added column at the end, so its place may differ from that in a new table.
    // The checks look columns up by name.
    if (!present.has(name)) db.exec(`ALTER TABLE ${table.name} ADD COLUMN ${name} ${definition}`);
  }
}

/**
 * For `playlist_items` this gives `(playlist_id TEXT NOT NULL, version_id TEXT NOT NULL, PRIMARY
 * KEY (playlist_id, version_id))`. The key stands apart from the columns because it may span
 * several of them.
 */
export function tableBody(table: TableDefinition): string {
  const columns = columnsOf(table).map(({ name, definition }) => `${name} ${definition}`);
  return `(${columns.join(', ')}, PRIMARY KEY (${table.key.join(', ')}))`;
}
