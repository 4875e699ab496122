/*
 * Opens real database files through `Store.openForHost` and checks what is upgraded, backed up or
 * refused. `makeDatabase` builds a file of an older schema in a fresh folder, and `rowsOf` or the
 * raw bytes record what it held, to be compared after the opening. The damage tests take a file of
 * the current schema instead and change single bytes or pages of it. The last tests look at file
 * rights, and at a drive that doesn't keep them.
 */
import {
  chmodSync,
  mkdirSync,
  mkdtempDisposableSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { canMountExfat, exfatDrive } from '../../../test/fixtures/exfat-drive.ts';
import { createInitialState } from '../../domain/show/initial-state.ts';
import type { ShowState } from '../../domain/show/state.ts';
import { SHOW_SCHEMA_VERSION } from './schema.ts';
import { schemaVersion } from './schema-check.ts';
import { Store } from './store.ts';

/**
 * Only the start of the message: `toThrow` with a string looks for a part of it.
 */
const UPGRADE_STOPPED = 'The show upgrade stopped because its backup could not be saved and verified.';

const NOW = '2026-01-01T00:00:00.000Z';
const FINGERPRINT = 'a'.repeat(64);

/**
 * The ids match the rows of `media` in the first schema. 'tube' has a source, so it must stay out
 * of the imported playlists though its path lies in the same folder as that of 'one'.
 */
const show: ShowState = {
  ...createInitialState('show', 'epoch'),
  singers: [{ id: 's', name: 'Ann' }],
  versions: ['one', 'two', 'alone', 'copy', 'tube'].map((id) => ({
    id,
    title: id,
    artist: 'Ida Quill',
    rating: 'clean',
    ...(id === 'tube' && { source: { provider: 'youtube', videoId: 'aaaaaaaaaaa' } }),
  })),
  requests: [{ id: 'r', singerId: 's', versionId: 'one', status: 'completed', round: 1, order: 1 }],
};

/** Statements that bring an empty file to each schema version, with a row in every table. */
const SCHEMAS: readonly { readonly version: number; readonly sql: string }[] = [
  {
    version: 1,
    sql: `
      CREATE TABLE show_state (id INTEGER PRIMARY KEY CHECK (id = 1), value TEXT NOT NULL);
      CREATE TABLE media (id TEXT PRIMARY KEY, path TEXT NOT NULL, fingerprint TEXT NOT NULL);
      CREATE TABLE checkpoint (id INTEGER PRIMARY KEY CHECK (id = 1), generation TEXT NOT NULL, position REAL NOT NULL);
      CREATE TABLE missing_song_requests (id TEXT PRIMARY KEY, singer TEXT NOT NULL, title TEXT NOT NULL,
        artist TEXT NOT NULL, created_at TEXT NOT NULL);
      CREATE TABLE playlists (id TEXT PRIMARY KEY, name TEXT NOT NULL, singer_id TEXT);
      CREATE TABLE playlist_items (playlist_id TEXT NOT NULL, version_id TEXT NOT NULL,
        PRIMARY KEY (playlist_id, version_id));
      CREATE TABLE performance_history (generation_id TEXT PRIMARY KEY, singer_id TEXT NOT NULL, singer TEXT NOT NULL,
        version_id TEXT NOT NULL, title TEXT NOT NULL, artist TEXT NOT NULL, outcome TEXT NOT NULL,
        performed_at TEXT NOT NULL);
      CREATE INDEX history_by_singer ON performance_history (singer_id);
      CREATE TABLE remote_invitations (token_hash TEXT PRIMARY KEY, show_id TEXT NOT NULL, expires INTEGER NOT NULL,
        revoked INTEGER NOT NULL DEFAULT 0);
      CREATE TABLE remote_guests (id TEXT PRIMARY KEY, singer_id TEXT NOT NULL, show_id TEXT NOT NULL,
        resume_hash TEXT NOT NULL UNIQUE, resume_expires INTEGER NOT NULL, join_id TEXT NOT NULL UNIQUE,
        join_name TEXT NOT NULL, join_revision INTEGER NOT NULL, revoked INTEGER NOT NULL DEFAULT 0);
      CREATE TABLE remote_invitation_scopes (token_hash TEXT PRIMARY KEY, scope_id TEXT NOT NULL);
      CREATE TABLE remote_guest_scopes (guest_id TEXT PRIMARY KEY, scope_id TEXT NOT NULL);
      CREATE TABLE remote_sessions (token_hash TEXT PRIMARY KEY, guest_id TEXT NOT NULL, run_id TEXT NOT NULL,
        expires INTEGER NOT NULL, revoked INTEGER NOT NULL DEFAULT 0);
      CREATE TABLE remote_receipts (guest_id TEXT NOT NULL, command_id TEXT NOT NULL, fingerprint TEXT NOT NULL,
        outcome TEXT NOT NULL, PRIMARY KEY (guest_id, command_id));
      CREATE TABLE remote_missing_song_owners (request_id TEXT PRIMARY KEY, guest_id TEXT NOT NULL,
        singer_id TEXT NOT NULL, show_id TEXT NOT NULL);
      INSERT INTO show_state VALUES (1, '${JSON.stringify(show)}');
      INSERT INTO media VALUES ('one', '/songs/rock/1.mp4', '${FINGERPRINT}'), ('two', 'C:\\Songs\\Pop\\2.mp4', 'f'),
        ('alone', '/songs/3.mp4', 'f'), ('copy', '/app/cdg-library/track-4/track.mp4', 'f'),
        ('tube', '/songs/rock/5.mp4', 'f');
      INSERT INTO checkpoint VALUES (1, 'g', 12.5);
      INSERT INTO missing_song_requests VALUES ('m', 'Ann', 'Neon', '', '${NOW}');
      INSERT INTO playlists VALUES ('kj-picks', 'KJ Picks', NULL), ('mine', 'Mine', 's');
      INSERT INTO playlist_items VALUES ('mine', 'two'), ('kj-picks', 'one');
      INSERT INTO performance_history VALUES ('z', 's', 'Ann', 'one', 'Sung Earlier', 'Ida Quill', 'completed', '${NOW}'),
        ('a', 's', 'Ann', 'gone', 'No Artist', '', 'skipped', '${NOW}');
      INSERT INTO remote_invitations VALUES ('t', 'show', 1, 0);
      INSERT INTO remote_guests VALUES ('guest', 's', 'show', 'h', 1, 'j', 'Ann', 1, 0);
      INSERT INTO remote_invitation_scopes VALUES ('t', 'relay-1');
      INSERT INTO remote_guest_scopes VALUES ('guest', 'relay-1');
      INSERT INTO remote_sessions VALUES ('t', 'guest', 'run', 1, 0);
      INSERT INTO remote_receipts VALUES ('guest', 'c', 'f', '{}');
      INSERT INTO remote_missing_song_owners VALUES ('m', 'guest', 's', 'show');`,
  },
  {
    version: 2,
    sql: `CREATE TABLE missing_song_request_reviews (request_id TEXT PRIMARY KEY,
        status TEXT NOT NULL CHECK (status IN ('pending', 'reviewing', 'fulfilled', 'declined')),
        updated_at TEXT NOT NULL);
      INSERT INTO missing_song_request_reviews VALUES ('m', 'declined', '${NOW}');`,
  },
  {
    version: 3,
    sql: `CREATE TABLE local_song_ratings (fingerprint TEXT PRIMARY KEY, value INTEGER NOT NULL, updated_at TEXT NOT NULL);
      INSERT INTO local_song_ratings VALUES ('${FINGERPRINT}', 7, '${NOW}');`,
  },
  {
    version: 5,
    sql: `CREATE TABLE history (generation_id TEXT PRIMARY KEY, singer_id TEXT, singer TEXT NOT NULL,
        version_id TEXT NOT NULL, title TEXT NOT NULL, artist TEXT NOT NULL, outcome TEXT NOT NULL,
        performed_at TEXT NOT NULL);
      INSERT INTO history SELECT * FROM performance_history ORDER BY rowid;
      DROP TABLE performance_history;
      ALTER TABLE history RENAME TO performance_history;`,
  },
  {
    version: 7,
    sql: `CREATE TABLE song_queue_history (identity TEXT PRIMARY KEY NOT NULL);
      INSERT INTO song_queue_history VALUES ('["ida quill","sung earlier"]');`,
  },
  {
    version: 9,
    sql: `CREATE TABLE library_media_origins (version_id TEXT PRIMARY KEY NOT NULL, source_path TEXT NOT NULL);
      INSERT INTO library_media_origins VALUES ('copy', '/songs/rock/4.cdg');`,
  },
];

let folder: ReturnType<typeof mkdtempDisposableSync>;
let filename: string;

// Each test gets its own folder, so the list of backups holds only what that test caused.
beforeEach(() => {
  folder = mkdtempDisposableSync(join(tmpdir(), 'host-database-'));
  filename = join(folder.path, 'show.sqlite');
});
afterEach(() => folder.remove());

/**
 * Runs each step up to the version, then `change`, and sets the version last. Versions 4 and 6
 * have no step of their own: 6 gets the tables of 5 under another number. Version 0 gets no tables
 * but those of `change`.
 */
function makeDatabase(version: number, change = ''): void {
  using db = new DatabaseSync(filename);
  for (const schema of SCHEMAS) if (schema.version <= version) db.exec(schema.sql);
  db.exec(`${change}; PRAGMA user_version = ${version}`);
}

/**
 * Reads whatever tables the file has, so it works for each version. The order by rowid makes two
 * readings comparable.
 */
function rowsOf(path: string) {
  using db = new DatabaseSync(path, { readOnly: true });
  const tables = db.prepare("SELECT name FROM sqlite_schema WHERE type = 'table' ORDER BY name").all();
  return tables.map(({ name }) => ({ name, rows: db.prepare(`SELECT * FROM ${name} ORDER BY rowid`).all() }));
}

const backups = () => readdirSync(join(folder.path, 'show-upgrade-backups'));

test.each([1, 4, 6, 9])('a database of version %i keeps every row, and a backup beside it', async (version) => {
  makeDatabase(version);
  // Has to be read before the opening, which changes the file in place.
  const before = rowsOf(filename);
  const store = await Store.openForHost(filename);
  expect(store.load()).toEqual(show);
  // Later versions may have more tables and columns.
  const kept = before.map(({ name, rows }) => ({ name, rows: rows.map((row) => expect.objectContaining(row)) }));
  expect(rowsOf(filename)).toEqual(expect.arrayContaining(kept));
  const [backup = '', ...others] = backups();
  // Exactly one backup, whose name tells the old version and the new one.
  expect(others).toEqual([]);
  expect(backup).toMatch(new RegExp(`^show-v${version}-before-v${SHOW_SCHEMA_VERSION}-[\\da-f-]{36}\\.sqlite$`));
  // Equal in full, unlike the upgraded file above: the backup must not have gained a table or a
  // column.
  expect(rowsOf(join(folder.path, 'show-upgrade-backups', backup))).toEqual(before);

  expect(store.songSeenBefore({ artist: 'Ida Quill', title: 'Sung Earlier' })).toBe(true);
  // Before version 7 there is no `song_queue_history` table, so the songs must be found from what
  // the show already held: 'One' from the completed request, 'No Artist' from a performance with
  // an empty artist, which counts for whatever artist is asked. From 7 on the table holds just the
  // row inserted above.
  if (version < 7) {
    expect(store.songSeenBefore({ artist: 'Ida Quill', title: 'One' })).toBe(true);
    expect(store.songSeenBefore({ artist: 'Anyone', title: 'No Artist' })).toBe(true);
  }
  const { imported, everPlaylistedVersionIds } = store.collections.snapshot();
  const names = new Map(imported.playlists.map(({ id, name }) => [id, name]));
  // A folder needs two local songs to become a playlist. In version 9 the origin of 'copy' is
  // /songs/rock/4.cdg, so it shares 'rock' with 'one'. Before that, only the path of the managed
  // copy is known, which tells no folder, and 'one' is left alone in 'rock'; 'tube' doesn't count.
  // 'two' and 'alone' are the only songs of their folders in each version.
  expect(imported.items.map(({ playlistId, versionId }) => [versionId, names.get(playlistId)])).toEqual([
    ['one', version < 9 ? 'Other' : 'rock'],
    ['two', 'Other'],
    ['alone', 'Other'],
    ['copy', version < 9 ? 'Other' : 'rock'],
  ]);
  // The order in which the rows were put into `playlist_items`, not that of the playlists.
  expect(everPlaylistedVersionIds).toEqual(['two', 'one']);
  store.close();

  // The second opening finds the current schema, so it must not save another backup.
  (await Store.openForHost(filename)).close();
  expect(backups()).toEqual([backup]);
});

// A new file has no show, so not even the backup folder is made. The closed store leaves nothing
// beside the database either.
test('a new database has nothing to back up', async () => {
  (await Store.openForHost(filename)).close();
  expect(readdirSync(folder.path)).toEqual(['show.sqlite']);
});

// No request has the id 'nobody'. The backup is inspected as a 'file', not as a 'show', so the
// broken rule doesn't stop the upgrade.
test('a show that breaks a rule inside is upgraded and kept as it was', async () => {
  makeDatabase(6, `UPDATE show_state SET value = json_set(value, '$.stagedRequestId', 'nobody')`);
  const store = await Store.openForHost(filename);
  expect(store.load()?.stagedRequestId).toBe('nobody');
  expect(backups()).toHaveLength(1);
  store.close();
});

test.each([
  ['newer', SHOW_SCHEMA_VERSION + 1, '', 'This show database was created by a newer or unsupported version.'],
  ['of another program', 0, 'CREATE TABLE notes (text)', 'This is not a recognizable show database.'],
  ['without its show', 9, `UPDATE show_state SET value = 'null'`, 'Show database state is invalid.'],
  ['damaged', 9, `PRAGMA ignore_check_constraints = ON; INSERT INTO checkpoint VALUES (2, 'g', 1)`, UPGRADE_STOPPED],
])('a database that is %s is refused and left untouched', async (_, version, change, refusal) => {
  makeDatabase(version, change);
  // Compares bytes, not rows: a refusal must not even set another version in the file.
  const before = readFileSync(filename);
  await expect(Store.openForHost(filename)).rejects.toThrow(refusal);
  expect(readFileSync(filename).equals(before)).toBe(true);
});

// SQLite itself reports that this is no database, and the opening turns its result code into the
// refusal expected here.
test('a file that is no database at all is refused and left untouched', async () => {
  writeFileSync(filename, 'power cut '.repeat(1000));
  await expect(Store.openForHost(filename)).rejects.toThrow('This is not a recognizable show database.');
  expect(readFileSync(filename, 'utf8')).toBe('power cut '.repeat(1000));
});

/**
 * Writes over the old text in place. Both texts must have the same length, or the bytes that
 * follow are overwritten too, and the old one must occur in the file.
 */
function replaced(content: Buffer, old: string, next: string): Buffer {
  content.write(next, content.indexOf(old));
  return content;
}

/** Changes the type of a path: it stands behind the row's length, its number, its head's length and the id's type. */
function textAsBytes(content: Buffer, pageOf: (table: string) => number): Buffer {
  const page = pageOf('media');
  // The two bytes at 8 in a leaf page point to its first row. There the row's length, its number,
  // the head's length and the type of the id take one byte each, so the type of the path is at 4.
  const type = page + content.readUInt16BE(page + 8) + 4;
  // SQLite marks a text of n bytes as 13 + 2n and a blob as 12 + 2n. For '/songs/1.mp4', 12 bytes
  // long, 37 becomes 36: the same length, so only a check of types notices.
  content.writeUInt8(content.readUInt8(type) - 1, type);
  return content;
}

const DAMAGED = 'The show database is damaged.';
const INVALID = 'Show database state is invalid.';

test.each<[string, string, (content: Buffer, pageOf: (table: string) => number) => Buffer]>([
  ['a lost end', DAMAGED, (content) => content.subarray(0, content.length / 2)],
  ['a lost page', DAMAGED, (content, pageOf) => content.fill(0, pageOf('media'), pageOf('media') + 4096)],
  ['a text that became bytes', DAMAGED, textAsBytes],
  ['a broken text of the show', INVALID, (content) => replaced(content, '"requests"', '?requests"')],
  ['a singer without a name', INVALID, (content) => replaced(content, 'name":"Ann"', 'nome":"Ann"')],
])('%s is found at the start', async (_, finding, damage) => {
  const store = await Store.openForHost(filename);
  // The file needs a row in `media`, whose page two of the cases damage.
  store.save(show, [{ id: 'one', path: '/songs/1.mp4', fingerprint: FINGERPRINT }]);
  store.close();
  const content = readFileSync(filename);
  using db = new DatabaseSync(filename);
  const rootPage = db.prepare('SELECT rootpage FROM sqlite_schema WHERE name = ?');
  // SQLite counts pages from 1, so a table with root page 3 starts at byte 8192 when pages have
  // 4096 bytes. With a single row the root page is also the leaf that holds it.
  const damaged = damage(content, (table) => (Number(rootPage.get(table)?.rootpage) - 1) * 4096);
  // Closed before the file is written over; the disposal at the end of the test then has nothing
  // left to do.
  db.close();
  writeFileSync(filename, damaged);
  await expect(Store.openForHost(filename)).rejects.toThrow(
    `${finding} Put a saved session in its place, then reopen the app.`,
  );
  expect(readFileSync(filename).equals(damaged)).toBe(true);
});

test.skipIf(process.platform === 'win32')('others can read neither the show nor what stands beside it', async () => {
  // The temporary folder starts out closed to others. Opened up, it leaves only the rights of the
  // files to protect the show.
  chmodSync(folder.path, 0o755);
  const store = await Store.openForHost(filename);
  store.save(show);
  // Read while the store is open: the two files beside the database are gone once it closes.
  const files = readdirSync(folder.path).map((name) => statSync(join(folder.path, name)).mode & 0o777);
  expect(files).toEqual([0o600, 0o600, 0o600]);
  store.close();
});

// The drive shows the same rights on everything, so the backup folder can't look private there.
// The upgrade must notice this by its probe folder and go on.
test.skipIf(!canMountExfat)('an old show is upgraded on a memory stick', async () => {
  using drive = exfatDrive();
  filename = join(drive.path, 'show.sqlite');
  makeDatabase(9);
  const store = await Store.openForHost(filename);
  expect(store.load()).toEqual(show);
  store.close();
  expect(readdirSync(join(drive.path, 'show-upgrade-backups'))).toHaveLength(1);
});

test.skipIf(process.platform === 'win32')('backups never go where others can read them', async () => {
  makeDatabase(9);
  const backupFolder = join(folder.path, 'show-upgrade-backups');
  mkdirSync(backupFolder);
  // The group may use the folder: 0o770 & 0o077 leaves 0o070. Set by chmod, as the umask could
  // take bits away from a mode given to mkdir. This drive does keep rights, so the probe gives no
  // excuse.
  chmodSync(backupFolder, 0o770);
  await expect(Store.openForHost(filename)).rejects.toThrow(UPGRADE_STOPPED);
  using db = new DatabaseSync(filename);
  // The backup comes before the migration, so a failed one leaves the old version in the file.
  expect(schemaVersion(db)).toBe(9);
});
