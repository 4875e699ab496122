/*
 * Holds the schema, its migration and its checks against each other on databases in memory. Most
 * cases start from a freshly migrated database, change it with a piece of SQL and expect the
 * upgrade check to accept it or to refuse it with a given message. The others start from
 * hand-written tables of an earlier shape, to show what a failed migration leaves behind and how a
 * later column is added.
 */
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { createInitialState } from '../../domain/show/initial-state.ts';
import { migrateShowSchema } from './migration.ts';
import { addLaterColumns, SHOW_SCHEMA_VERSION, SHOW_TABLES, tableBody } from './schema.ts';
import { inspectShowSchema, inspectShowUpgrade, schemaVersion } from './schema-check.ts';

/**
 * Each call opens a separate database in memory, so a change made by one case can't reach another.
 */
function currentDatabase(): DatabaseSync {
  const db = new DatabaseSync(':memory:');
  migrateShowSchema(db);
  return db;
}

/**
 * The generated body of one table. A case below takes a single UNIQUE out of it, so that the rest
 * keeps following the schema.
 */
const GUESTS = SHOW_TABLES.filter(({ name }) => name === 'remote_guests')
  .map(tableBody)
  .join();
const SHOW = JSON.stringify(createInitialState('show', 'epoch'));
/**
 * With this row in place, the orphan that a case adds is the one thing wrong with its database.
 * The JSON stands between single quotes, so it must not contain an apostrophe.
 */
const showRow = `INSERT INTO show_state (id, value) VALUES (1, '${SHOW}');`;

test('a new file becomes an empty database of the current version that passes its own check', () => {
  const db = currentDatabase();
  // The count also covers tables of SQLite's own, so it proves that the migration makes none
  // beyond the list.
  expect(db.prepare("SELECT count(*) AS tables FROM sqlite_schema WHERE type = 'table'").get()).toEqual({
    tables: SHOW_TABLES.length,
  });
  expect(db.prepare('SELECT * FROM playlists').all()).toMatchObject([
    { id: 'kj-picks', name: 'KJ Picks', singer_id: null },
  ]);
  expect(db.prepare('SELECT * FROM imported_playlists').all()).toMatchObject([{ id: 'imported-other', name: 'Other' }]);
  // The `show_state` table exists here but has no row, which counts as no show.
  expect(inspectShowUpgrade(db)).toEqual({ current: SHOW_SCHEMA_VERSION, hasShow: false });
});

// Each case is a change and the refusal it must cause; null means that the change is accepted.
// Dropping `show_state` gives another message than dropping `playlist_activity`, because its
// absence is noticed before the tables are gone through one by one.
test.each([
  ['DROP TABLE playlist_activity', 'Show database table playlist_activity is missing.'],
  ['DROP TABLE show_state', 'This is not a recognizable show database.'],
  ['ALTER TABLE media DROP COLUMN fingerprint', 'Show database table media is incompatible.'],
  ['ALTER TABLE media ADD COLUMN size INTEGER NOT NULL DEFAULT 0; ALTER TABLE media ADD COLUMN note TEXT', null],
  ['CREATE INDEX by_path ON media (path)', null],
  ['CREATE UNIQUE INDEX by_path ON media (path)', 'Show database table media has an incompatible unique constraint.'],
  [
    'CREATE UNIQUE INDEX some ON media (id) WHERE path IS NOT NULL',
    'Show database table media has an incompatible unique constraint.',
  ],
  [
    `DROP TABLE remote_guests; CREATE TABLE remote_guests ${GUESTS.replace('join_id TEXT NOT NULL UNIQUE', 'join_id TEXT NOT NULL')}`,
    'Show database guest credentials lack required uniqueness.',
  ],
  [
    `${showRow} INSERT INTO missing_song_request_reviews (request_id, status, updated_at) VALUES ('gone', 'pending', '2026-01-01T00:00:00.000Z')`,
    'Show database has orphaned missing-song reviews.',
  ],
  [
    `${showRow} INSERT INTO library_media_origins (version_id, source_path) VALUES ('gone', '/songs/a.cdg')`,
    'Show database has an invalid library media origin.',
  ],
  [
    `${showRow} INSERT INTO imported_playlist_items (version_id, playlist_id) VALUES ('gone', 'imported-other')`,
    'Show database has an invalid imported playlist.',
  ],
  ["UPDATE imported_playlists SET name = '  '", 'Show database has an invalid imported playlist.'],
  ["INSERT INTO show_state (id, value) VALUES (1, '{')", 'Show database state is invalid.'],
  ["INSERT INTO show_state (id, value) VALUES (1, '{}')", 'Show database state is invalid.'],
  ["INSERT INTO show_state (id, value) VALUES (1, 'null')", 'Show database state is invalid.'],
  [
    "INSERT INTO media (id, path, fingerprint) VALUES ('a', '/a.mp4', 'f')",
    'Show database state is missing while other show data exists.',
  ],
  [
    `PRAGMA user_version = ${SHOW_SCHEMA_VERSION + 1}`,
    'This show database was created by a newer or unsupported version.',
  ],
  ['PRAGMA user_version = -1', 'This show database was created by a newer or unsupported version.'],
])('%s: %s', (change, refusal) => {
  const db = currentDatabase();
  db.exec(change);
  if (refusal === null) expect(inspectShowUpgrade(db).current).toBe(SHOW_SCHEMA_VERSION);
  else expect(() => inspectShowUpgrade(db)).toThrow(refusal);
});

test('a failed migration leaves the database as it was', () => {
  const db = new DatabaseSync(':memory:');
  // Version 0 with two tables, and `singer_id` is NOT NULL as the check demands below version 5.
  // The tables themselves therefore pass, and the refusal comes from the performance that is
  // stored without a show.
  db.exec(`CREATE TABLE show_state (id INTEGER PRIMARY KEY CHECK (id = 1), value TEXT NOT NULL);
    CREATE TABLE performance_history (generation_id TEXT PRIMARY KEY, singer_id TEXT NOT NULL, singer TEXT NOT NULL,
      version_id TEXT NOT NULL, title TEXT NOT NULL, artist TEXT NOT NULL, outcome TEXT NOT NULL,
      performed_at TEXT NOT NULL);
    INSERT INTO performance_history VALUES ('g', 's', 'Ann', 'v', 'Song', 'Band', 'completed', 'now')`);
  // These rows hold the SQL text of each table, so comparing them later also reveals a changed
  // column.
  const before = db.prepare('SELECT * FROM sqlite_schema').all();
  expect(() => migrateShowSchema(db)).toThrow('Show database state is missing while other show data exists.');
  expect(db.prepare('SELECT * FROM sqlite_schema').all()).toEqual(before);
  expect(schemaVersion(db)).toBe(0);
  // The check of a backup refuses the same file for the same reason, although version 0 doesn't
  // require all the tables.
  expect(() => inspectShowSchema(db)).toThrow('Show database state is missing while other show data exists.');
});

test('a column that came after its table also has a value in the rows that were there before', () => {
  const db = new DatabaseSync(':memory:');
  db.exec("CREATE TABLE songs (id TEXT PRIMARY KEY); INSERT INTO songs VALUES ('a')");
  // `plays` is of version 2 in a table of version 1, so the table made above rightly lacks it.
  const columns = { id: 'TEXT', plays: { since: 2, definition: 'INTEGER NOT NULL DEFAULT 0' } } as const;
  // The first round adds the column; the second must find it and do nothing, as SQLite refuses to
  // add a name twice.
  for (let opening = 0; opening < 2; opening += 1) {
    addLaterColumns(db, { name: 'songs', since: 1, columns, key: ['id'] });
  }
  expect(db.prepare('SELECT * FROM songs').all()).toEqual([{ id: 'a', plays: 0 }]);
});
