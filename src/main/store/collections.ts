/*
 * Keeps the playlists, their songs and the performance history in SQLite, on a connection that the
 * caller owns. The constructor creates the tables and the fixed playlists before it builds
 * `snapshot`, which reads them. Each writing method first calls `#assertWritable`, then writes by
 * its own SQL or through `applyPlaylistAction`. No method here begins a transaction, so `record`
 * and `importMatches` count on the caller's to keep their writes together with the rest.
 */
import { randomUUID } from 'node:crypto';
import type { DatabaseSync } from 'node:sqlite';
import {
  type CollectionsSnapshot,
  KJ_PICKS_ID,
  type PerformanceHistoryEntry,
} from '../../domain/library/collections.ts';
import type { PlaylistDestination } from '../../domain/library/playlist-match.ts';
import type { Singer } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { Refusal } from '../../shared/refusal.ts';
import { shortString } from '../../shared/short-string.ts';
import { rememberCollections } from './collection-rows.ts';
import { ensureImportedPlaylists } from './imported-playlists.ts';
import { applyPlaylistAction } from './playlist-action.ts';
import { ensurePlaylistActivity } from './playlist-activity.ts';
import { textOf } from './row-values.ts';
import { createShowTables } from './schema.ts';

/** The playlists and the history of performances around the show. */
export class Collections {
  readonly #db: DatabaseSync;
  /**
   * Returns nothing, so it can stop a write only by throwing.
   */
  readonly #assertWritable: () => void;
  /** What changed since the last one is all that is read for the next. */
  readonly snapshot: () => CollectionsSnapshot;

  constructor(db: DatabaseSync, assertWritable: () => void) {
    this.#db = db;
    this.#assertWritable = assertWritable;
    createShowTables(db, ['playlists', 'playlist_items', 'performance_history']);
    // Runs at each construction: OR IGNORE leaves a row that is already there as it is.
    // `importMatches` falls back on this playlist, so it has to exist.
    db.prepare("INSERT OR IGNORE INTO playlists (id, name, singer_id) VALUES (?, 'KJ Picks', NULL)").run(KJ_PICKS_ID);
    ensureImportedPlaylists(db);
    ensurePlaylistActivity(db);
    this.snapshot = rememberCollections(db);
  }

  /** Only inside the transaction that saves the show of the finished performance. */
  record(entry: PerformanceHistoryEntry): void {
    this.#assertWritable();
    const { generationId, singerId, singer, versionId, title, artist, outcome, at } = entry;
    // Singer and id go together: a null `singerId` with the singer 'Ann' is refused, and so is an
    // id whose singer fails `shortString`. The artist only has to be a string, so an empty one
    // passes.
    const isValid =
      [generationId, versionId, title, at].every(shortString) &&
      (singerId === null ? singer === '' : shortString(singerId) && shortString(singer)) &&
      typeof artist === 'string' &&
      (outcome === 'completed' || outcome === 'skipped');
    if (!isValid) throw new Refusal('Invalid performance history.');
    // A performance whose `generation_id` is already recorded is skipped without an error, so the
    // first outcome stands.
    this.#db
      .prepare(
        `INSERT OR IGNORE INTO performance_history
          (generation_id, singer_id, singer, version_id, title, artist, outcome, performed_at)
          VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      )
      .run(generationId, singerId, singer, versionId, title, artist, outcome, at);
  }

  /** True when a playlist holds the song now. */
  containsRecording(versionId: string): boolean {
    return this.#db.prepare('SELECT 1 FROM playlist_items WHERE version_id = ?').get(versionId) !== undefined;
  }

  /**
   * Null means that no playlist has this id; a playlist without songs gives an empty `versionIds`.
   */
  playlistForTransfer(id: string): { readonly name: string; readonly versionIds: readonly string[] } | null {
    const playlist = this.#db.prepare('SELECT name FROM playlists WHERE id = ?').get(id);
    if (playlist === undefined) return null;
    // Without the order, SQLite could answer from an index and sort the songs by id.
    const items = this.#db
      .prepare('SELECT version_id FROM playlist_items WHERE playlist_id = ? ORDER BY rowid')
      .all(id);
    return { name: textOf(playlist.name), versionIds: items.map((item) => textOf(item.version_id)) };
  }

  /** Only inside a write transaction: a failure takes the new playlist and its first songs back. */
  importMatches(
    destination: PlaylistDestination,
    versionIds: readonly string[],
    singers: readonly Singer[],
    versions: readonly LibraryVersion[],
  ): { readonly playlistId: string; readonly added: number } {
    this.#assertWritable();
    const known = new Set(versions.map(({ id }) => id));
    // One unknown or repeated id refuses the whole import: ['a', 'a'] makes a set of 1 against a
    // length of 2. An empty list passes. The check stands before the first write, so a refusal
    // leaves no new playlist.
    const isCurrent =
      versionIds.length <= 1000 &&
      new Set(versionIds).size === versionIds.length &&
      versionIds.every((id) => shortString(id) && known.has(id));
    if (!isCurrent) throw new Refusal('The available songs changed. Preview the playlist again.');
    let playlistId = KJ_PICKS_ID;
    if (destination.kind === 'singer') {
      playlistId = randomUUID();
      const { name, singerId } = destination;
      // The playlist has to exist before its songs, and goes through the same action as one made
      // by hand.
      this.mutate({ type: 'create', id: playlistId, name, singerId }, singers, versions);
    }
    const insert = this.#db.prepare('INSERT OR IGNORE INTO playlist_items (playlist_id, version_id) VALUES (?, ?)');
    // The filter does the inserting, in the order of `versionIds`. A song already in the playlist
    // changes 0 rows and isn't counted: three songs, one of them there before, give 2.
    const added = versionIds.filter((versionId) => insert.run(playlistId, versionId).changes === 1).length;
    return { playlistId, added };
  }

  /** `singers` may own a new playlist; `versions` may be added or moved. */
  mutate(action: unknown, singers: readonly Singer[], versions: readonly LibraryVersion[]): void {
    this.#assertWritable();
    applyPlaylistAction(this.#db, action, singers, versions);
  }
}
