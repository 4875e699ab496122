/*
 * Reads the songs of a catalog from an SQLite file and keeps the result until the file changes.
 * Each read first compares the file's identity, which decides whether to reopen it, then SQLite's
 * `data_version`, which decides whether to query again. After a query, a digest over everything
 * the songs are built from decides whether they must be parsed anew. The connection, the version
 * and the content are kept between calls.
 */
import { createHash } from 'node:crypto';
import { statSync } from 'node:fs';
import { DatabaseSync, type SQLOutputValue } from 'node:sqlite';
import { type FileIdentity, identityOf, sameIdentity } from '../../machine/file-identity.ts';
import { type BrandMapping, readSnapshot, type SnapshotSong, type VideoNumber } from './snapshot.ts';

const LARGEST_SNAPSHOT = 64 * 1024 * 1024;
/** The other program may just be writing. */
const BUSY_MS = 2000;

export interface SnapshotContent {
  readonly songs: readonly SnapshotSong[];
  /** Another one when anything in it is. */
  readonly digest: string;
  /**
   * Not part of the digest: it may change while the songs and the digest stay the same.
   */
  readonly lastSuccess: number | null;
}

type Row = Readonly<Record<string, SQLOutputValue>>;

/**
 * The database in which another program keeps the catalog. It is only read, and its songs are built anew only when they
 * have changed: any commit there, and each checkpoint, makes the file look like another one.
 */
export class SnapshotDatabase {
  readonly #path: string;
  #db: DatabaseSync | null = null;
  #identity: FileIdentity | null = null;
  #version: SQLOutputValue | undefined;
  #content: SnapshotContent | null = null;

  constructor(path: string) {
    this.#path = path;
  }

  /** Null: the catalog has never been fetched. Throws when it can't be read. */
  read(): SnapshotContent | null {
    const db = this.#open();
    const version = db.prepare('PRAGMA data_version').get()?.data_version;
    // Null content is looked up again at each read, even when the version is the same.
    if (version !== this.#version || this.#content === null) {
      // The version is stored only after the content was read, so a failed read is tried again
      // next time. It was also fetched before the query: a commit in between costs one more read,
      // but isn't missed.
      this.#content = this.#readContent(db);
      this.#version = version;
    }
    return this.#content;
  }

  close(): void {
    this.#db?.close();
    this.#db = null;
  }

  #open(): DatabaseSync {
    const identity = identityOf(statSync(this.#path, { bigint: true }));
    if (identity === null) throw new Error('The catalog is no file.');
    if (this.#db && sameIdentity(identity, this.#identity)) return this.#db;
    this.close();
    this.#db = new DatabaseSync(this.#path, { readOnly: true, timeout: BUSY_MS });
    this.#identity = identity;
    // `data_version` can only be compared within one connection. The content stays, so its songs
    // can be used again if the digest matches.
    this.#version = undefined;
    return this.#db;
  }

  #readContent(db: DatabaseSync): SnapshotContent | null {
    // One moment of the catalog, whatever is written meanwhile.
    db.exec('BEGIN');
    const [row] = rowsOf(
      db,
      'SELECT snapshot, octet_length(snapshot) AS size, last_success FROM community_catalog WHERE id = 1',
    );
    const mappings = readMappings(db);
    const numbers = readNumbers(db);
    db.exec('COMMIT');
    if (!row || row.snapshot === null) return null;
    const { snapshot, size } = row;
    // `octet_length` counts bytes, whereas the length of a JavaScript string counts UTF-16 units.
    if (typeof snapshot !== 'string' || Number(size) > LARGEST_SNAPSHOT) throw new Error('Invalid catalog.');
    const hash = createHash('sha256');
    for (const text of [snapshot, JSON.stringify(mappings), JSON.stringify(numbers)]) hash.update(text);
    const digest = hash.digest('hex');
    // With an equal digest the same array is handed on, and the snapshot isn't parsed again.
    const songs = digest === this.#content?.digest ? this.#content.songs : readSnapshot(snapshot, mappings, numbers);
    return { songs, digest, lastSuccess: timeOf(row.last_success) };
  }
}

function readMappings(db: DatabaseSync): readonly BrandMapping[] {
  const columns = columnsOf(db, 'community_brand_mappings');
  // A table that doesn't exist has no columns here, so it gives no mappings instead of an error.
  if (columns.size === 0) return [];
  // Without the column, the query still returns a `slug`, which is null in each row.
  const slug = columns.has('slug') ? 'slug' : 'NULL AS slug';
  const rows = rowsOf(db, `SELECT upstream_brand, display_name, ${slug} FROM community_brand_mappings`);
  return rows.map((row) => ({
    code: textOf(row.upstream_brand),
    name: textOf(row.display_name),
    slug: textOf(row.slug),
  }));
}

const NUMBER_COLUMNS = ['youtube_id', 'brand_slug', 'producer_track_code', 'code_source'];

function readNumbers(db: DatabaseSync): readonly VideoNumber[] {
  const columns = columnsOf(db, 'community_video_metadata');
  // One missing column is enough to go without numbers, as the query below names all of them.
  if (!NUMBER_COLUMNS.every((name) => columns.has(name))) return [];
  // The fixed order matters for the digest, which covers these rows as JSON: the same rows in
  // another order would look like a change.
  const rows = rowsOf(
    db,
    `SELECT ${NUMBER_COLUMNS.join()} FROM community_video_metadata WHERE producer_track_code IS NOT NULL ORDER BY youtube_id`,
  );
  return rows.map((row) => ({
    youtubeId: textOf(row.youtube_id),
    brandSlug: textOf(row.brand_slug),
    number: textOf(row.producer_track_code),
    evidence: textOf(row.code_source),
  }));
}

function columnsOf(db: DatabaseSync, table: string): ReadonlySet<SQLOutputValue | undefined> {
  return new Set(rowsOf(db, `SELECT name FROM pragma_table_info('${table}')`).map(({ name }) => name));
}

function rowsOf(db: DatabaseSync, query: string): readonly Row[] {
  const statement = db.prepare(query);
  // A number that JavaScript can't hold would be refused.
  statement.setReadBigInts(true);
  return statement.all();
}

function textOf(value: SQLOutputValue | undefined): string | null {
  return typeof value === 'string' ? value : null;
}

function timeOf(value: SQLOutputValue | undefined): number | null {
  // The -1 stands for anything that isn't a number and fails the range check below, so it ends as
  // null. So does a bigint beyond the safe integers, such as 2 ** 53.
  const time = typeof value === 'bigint' || typeof value === 'number' ? Number(value) : -1;
  return Number.isSafeInteger(time) && time >= 0 ? time : null;
}
