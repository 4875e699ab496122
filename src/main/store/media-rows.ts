import type { DatabaseSync, SQLOutputValue } from 'node:sqlite';
import { Refusal } from '../../shared/refusal.ts';
import { mediaPathKey } from './media-path-key.ts';
import { watchTable } from './remembered-table.ts';
import { textOf, textOrNull } from './row-values.ts';

/** The playable file of a library version. */
export interface MediaRow {
  /** The id of the version. */
  readonly id: string;
  readonly path: string;
  /** SHA-256 of the file in lower-case hexadecimal digits. */
  readonly fingerprint: string;
}

export interface MediaRecord extends MediaRow {
  /** The host's own file when `path` is a copy made from it. */
  readonly sourcePath?: string;
}

export interface MediaLocation {
  readonly id: string;
  readonly path: string;
  readonly sourcePath: string | null;
}

export function prepareMediaSearch(db: DatabaseSync): void {
  db.function('qmr_media_path_key', { deterministic: true }, (path) =>
    typeof path === 'string' ? mediaPathKey(path) : null,
  );
  // Imports and ratings look for a file's content among all others.
  db.exec('CREATE INDEX IF NOT EXISTS media_by_fingerprint ON media (fingerprint)');
}

export function putMedia(db: DatabaseSync, media: readonly MediaRecord[]): void {
  if (media.length === 0) return;
  const putFile = db.prepare(
    `INSERT INTO media (id, path, fingerprint) VALUES (?, ?, ?)
      ON CONFLICT (id) DO UPDATE SET path = excluded.path, fingerprint = excluded.fingerprint`,
  );
  const putOrigin = db.prepare(
    `INSERT INTO library_media_origins (version_id, source_path) VALUES (?, ?)
      ON CONFLICT (version_id) DO UPDATE SET source_path = excluded.source_path`,
  );
  for (const { id, path, fingerprint, sourcePath } of media) {
    putFile.run(id, path, fingerprint);
    // An empty path is none, and the next start would refuse it.
    if (sourcePath) putOrigin.run(id, sourcePath);
  }
}

/** Takes files out of the library, unless one of them has moved since the host chose it. */
export function deleteMedia(
  db: DatabaseSync,
  selected: readonly { readonly id: string; readonly path: string | null }[],
): void {
  // In a few statements, however many they are: tens of thousands, each for itself, would stop the show for seconds.
  const songs = JSON.stringify(selected.map(({ id, path }) => [id, path]));
  const moved = db.prepare(
    `SELECT 1 FROM json_each(?) LEFT JOIN media ON media.id = value ->> 0 WHERE media.path IS NOT value ->> 1 LIMIT 1`,
  );
  if (moved.get(songs) !== undefined) throw new Refusal('A source location changed. Select the files again.');
  const ids = JSON.stringify(selected.map(({ id }) => id));
  db.prepare('DELETE FROM media WHERE id IN (SELECT value FROM json_each(?))').run(ids);
  db.prepare('DELETE FROM library_media_origins WHERE version_id IN (SELECT value FROM json_each(?))').run(ids);
  db.prepare('DELETE FROM imported_playlist_items WHERE version_id IN (SELECT value FROM json_each(?))').run(ids);
}

export function deleteOrigin(db: DatabaseSync, id: string): void {
  db.prepare('DELETE FROM library_media_origins WHERE version_id = ?').run(id);
}

/** True when the row was still exactly as expected. */
export function changeMedia(
  db: DatabaseSync,
  { id, path, fingerprint }: MediaRow,
  next: { readonly path: string; readonly fingerprint: string },
): boolean {
  const update = db.prepare('UPDATE media SET path = ?, fingerprint = ? WHERE id = ? AND path = ? AND fingerprint = ?');
  return update.run(next.path, next.fingerprint, id, path, fingerprint).changes === 1;
}

/** Deletes a row that is still as expected and to which no other row belongs. */
export function detachMedia(db: DatabaseSync, { id, path, fingerprint }: MediaRow): boolean {
  const remove = db.prepare(
    `DELETE FROM media WHERE id = ? AND path = ? AND fingerprint = ?
      AND id NOT IN (SELECT version_id FROM library_media_origins)
      AND id NOT IN (SELECT version_id FROM imported_playlist_items)`,
  );
  return remove.run(id, path, fingerprint).changes === 1;
}

export interface RememberedMedia {
  /** The file of a version. Whole queues are asked for theirs at each change of the show. */
  find(id: string): MediaRow | null;
  /** As `Store.mediaFilenames`. */
  filenames(): ReadonlyMap<string, string>;
}

export function rememberMedia(db: DatabaseSync): RememberedMedia {
  const known = new Map<string, MediaRow | null>();
  let names: ReadonlyMap<string, string> | null = null;
  watchTable(db, 'media', () => {
    known.clear();
    names = null;
  });
  watchTable(db, 'library_media_origins', () => {
    names = null;
  });
  const read = db.prepare('SELECT id, path, fingerprint FROM media WHERE id = ?');
  // What a transaction has written may still be taken back.
  return {
    find(id) {
      const remembered = known.get(id);
      if (remembered !== undefined) return remembered;
      const media = mediaRow(read.get(id));
      if (!db.isTransaction) known.set(id, media);
      return media;
    },
    filenames() {
      if (names !== null) return names;
      const found = new Map(
        readMediaLocations(db).map(({ id, path, sourcePath }) => [id, filenameOf(sourcePath ?? path)]),
      );
      if (!db.isTransaction) names = found;
      return found;
    },
  };
}

export function readMediaByFingerprint(db: DatabaseSync, fingerprint: string): MediaRow | null {
  const first = db.prepare('SELECT id, path, fingerprint FROM media WHERE fingerprint = ? ORDER BY rowid LIMIT 1');
  return mediaRow(first.get(fingerprint));
}

function mediaRow(row: ReturnType<ReturnType<DatabaseSync['prepare']>['get']>): MediaRow | null {
  if (row === undefined) return null;
  return { id: textOf(row.id), path: textOf(row.path), fingerprint: textOf(row.fingerprint) };
}

/** The versions whose file has one of these contents, with its fingerprint. */
export function readMediaWithContent(db: DatabaseSync, fingerprints: Iterable<string>): ReadonlyMap<string, string> {
  const rows = db
    .prepare('SELECT id, fingerprint FROM media WHERE fingerprint IN (SELECT value FROM json_each(?))')
    .all(JSON.stringify([...fingerprints]));
  return new Map(rows.map((row) => [textOf(row.id), textOf(row.fingerprint)]));
}

export function readMediaFingerprints(db: DatabaseSync): ReadonlyMap<string, string> {
  const rows = db.prepare('SELECT id, fingerprint FROM media').all();
  return new Map(rows.map((row) => [textOf(row.id), textOf(row.fingerprint)]));
}

const LOCATIONS = 'SELECT id, path, source_path FROM media LEFT JOIN library_media_origins ON version_id = id';
/** By the ids of their songs. */
export function readMediaRecords(db: DatabaseSync): ReadonlyMap<string, MediaRecord> {
  const rows = db
    .prepare('SELECT id, path, fingerprint, source_path FROM media LEFT JOIN library_media_origins ON version_id = id')
    .all();
  return new Map(
    rows.map((row) => {
      const media = { id: textOf(row.id), path: textOf(row.path), fingerprint: textOf(row.fingerprint) };
      const sourcePath = textOrNull(row.source_path);
      return [media.id, sourcePath === null ? media : { ...media, sourcePath }];
    }),
  );
}

export function readMediaLocations(db: DatabaseSync): readonly MediaLocation[] {
  return db.prepare(LOCATIONS).all().map(mediaLocation);
}

export function readMediaLocationsOf(db: DatabaseSync, ids: readonly string[]): readonly MediaLocation[] {
  const some = db.prepare(`${LOCATIONS} WHERE id IN (SELECT value FROM json_each(?))`);
  return some.all(JSON.stringify(ids)).map(mediaLocation);
}

function mediaLocation(row: Readonly<Record<string, SQLOutputValue>>): MediaLocation {
  return { id: textOf(row.id), path: textOf(row.path), sourcePath: textOrNull(row.source_path) };
}

/** The last part of a path, whichever computer it comes from. */
export function filenameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}

export function readMediaSource(db: DatabaseSync, id: string): string | null {
  const row = db.prepare('SELECT source_path FROM library_media_origins WHERE version_id = ?').get(id);
  return row === undefined ? null : textOf(row.source_path);
}

/** The versions that play a file or were made from it. */
export function readMediaReferences(db: DatabaseSync, path: string): readonly string[] {
  const key = mediaPathKey(path);
  const rows = db
    .prepare(
      `SELECT id FROM media WHERE qmr_media_path_key(path) = ?
        UNION SELECT version_id FROM library_media_origins WHERE qmr_media_path_key(source_path) = ?`,
    )
    .all(key, key);
  return rows.map(({ id }) => textOf(id));
}
