/*
 * Carries out one playlist change that arrives as unchecked data. Its `type` picks a function,
 * which checks the fields it needs, throws a `Refusal` when one does not fit, and otherwise
 * writes. Imported playlists and those of singers stand in separate tables, so each kind has its
 * own lookup for the playlist id.
 */
import type { DatabaseSync } from 'node:sqlite';
import { KJ_PICKS_ID } from '../../domain/library/collections.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import type { Singer } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { shortString } from '../../shared/short-string.ts';

type Action = Readonly<Record<string, unknown>>;

export function applyPlaylistAction(
  db: DatabaseSync,
  action: unknown,
  singers: readonly Singer[],
  versions: readonly LibraryVersion[],
): void {
  if (!isRecord(action)) throw new Refusal('Invalid playlist action.');
  switch (action.type) {
    case 'create-imported':
      createImported(db, action);
      break;
    case 'rename-imported':
      renameImported(db, action);
      break;
    case 'move-imported':
      moveImported(db, action, versions);
      break;
    case 'create':
      create(db, action, singers);
      break;
    case 'add':
      add(db, action, versions);
      break;
    case 'remove':
      remove(db, action);
      break;
    default:
      throw new Refusal(`Unknown playlist action: ${action.type}`);
  }
}

/**
 * The length counts before trimming: 100 letters with a blank in front make 101 and are refused,
 * though callers store the trimmed name.
 */
function isPlaylistName(value: unknown): value is string {
  return shortString(value) && value.length <= 100;
}

function createImported(db: DatabaseSync, { id, name }: Action): void {
  // After the prefix come 36 hexadecimal digits or hyphens, as many characters as a UUID has.
  const isNewId = typeof id === 'string' && /^imported-custom-[\da-f-]{36}$/i.test(id);
  if (!isNewId || !isPlaylistName(name)) throw new Refusal('Choose a name for the imported playlist.');
  db.prepare('INSERT INTO imported_playlists (id, name) VALUES (?, ?)').run(id, name.trim());
}

function renameImported(db: DatabaseSync, action: Action): void {
  const { name } = action;
  const id = importedPlaylist(db, action);
  if (!isPlaylistName(name)) throw new Refusal('Choose a name for the imported playlist.');
  db.prepare('UPDATE imported_playlists SET name = ? WHERE id = ?').run(name.trim(), id);
}

function moveImported(db: DatabaseSync, action: Action, versions: readonly LibraryVersion[]): void {
  const { versionId } = action;
  const playlistId = importedPlaylist(db, action);
  const version = shortString(versionId) ? byId.find(versions, versionId) : undefined;
  const move = db.prepare('UPDATE imported_playlist_items SET playlist_id = ? WHERE version_id = ?');
  // The order matters: the update runs only for a known version without a `source`. No changed row
  // means that no imported playlist holds the version, while a move to the playlist it is already
  // in still counts as a change.
  if (version === undefined || version.source !== undefined || move.run(playlistId, version.id).changes === 0) {
    throw new Refusal('Imported song not found.');
  }
}

function importedPlaylist(db: DatabaseSync, { playlistId }: Action): string {
  const query = db.prepare('SELECT 1 FROM imported_playlists WHERE id = ?');
  // The type is tested first, so that only a string is ever bound to the query.
  if (!shortString(playlistId) || query.get(playlistId) === undefined)
    throw new Refusal('Imported playlist not found.');
  return playlistId;
}

function create(db: DatabaseSync, { id, name, singerId }: Action, singers: readonly Singer[]): void {
  const singer = singers.find((candidate) => candidate.id === singerId);
  // `KJ_PICKS_ID` belongs to the playlist without a singer that the migration adds. A `singerId`
  // of a wrong type equals no singer's id and is refused here too.
  if (!shortString(id) || id === KJ_PICKS_ID || !isPlaylistName(name) || singer === undefined) {
    throw new Refusal('Choose a singer and a playlist name.');
  }
  db.prepare('INSERT INTO playlists (id, name, singer_id) VALUES (?, ?, ?)').run(id, name.trim(), singer.id);
}

function add(db: DatabaseSync, action: Action, versions: readonly LibraryVersion[]): void {
  const [playlistId, versionId] = playlistItem(db, action);
  if (!byId.has(versions, versionId)) throw new Refusal('Song not found.');
  db.prepare('INSERT OR IGNORE INTO playlist_items (playlist_id, version_id) VALUES (?, ?)').run(playlistId, versionId);
}

/**
 * Does not look for the version in the library, so a song that has left it can still be taken off.
 * Deleting nothing is no error.
 */
function remove(db: DatabaseSync, action: Action): void {
  db.prepare('DELETE FROM playlist_items WHERE playlist_id = ? AND version_id = ?').run(...playlistItem(db, action));
}

/**
 * The ids come in the order of the placeholders in `add` and `remove`. Only the playlist is looked
 * up here.
 */
function playlistItem(db: DatabaseSync, { playlistId, versionId }: Action): readonly [string, string] {
  const query = db.prepare('SELECT 1 FROM playlists WHERE id = ?');
  if (!shortString(playlistId) || !shortString(versionId) || query.get(playlistId) === undefined) {
    throw new Refusal('Playlist not found.');
  }
  return [playlistId, versionId];
}
