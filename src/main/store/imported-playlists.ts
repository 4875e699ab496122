import { createHash } from 'node:crypto';
import { posix, win32 } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { IMPORTED_OTHER_ID } from '../../domain/library/collections.ts';
import { textOf, textOrNull } from './row-values.ts';
import { createShowTables } from './schema.ts';
import { storedShow } from './stored-show.ts';

export function ensureImportedPlaylists(db: DatabaseSync): void {
  createShowTables(db, ['imported_playlists', 'imported_playlist_items']);
  db.prepare("INSERT OR IGNORE INTO imported_playlists (id, name) VALUES (?, 'Other')").run(IMPORTED_OTHER_ID);
}

/** Puts newly imported songs into the playlist of their folder, or into "Other" without one. */
export function addImportedPlaylistItems(
  db: DatabaseSync,
  versionIds: readonly string[],
  directory: string | null,
): void {
  const isFolder = directory !== null && pathFlavor(directory).isAbsolute(directory);
  const playlistId = isFolder ? folderPlaylist(db, directory) : IMPORTED_OTHER_ID;
  // In one statement: a whole library may come from another computer.
  db.prepare(
    'INSERT OR IGNORE INTO imported_playlist_items (version_id, playlist_id) SELECT value, ? FROM json_each(?)',
  ).run(playlistId, JSON.stringify(versionIds));
}

function folderPlaylist(db: DatabaseSync, directory: string): string {
  const id = `imported-dir-${createHash('sha256').update(directoryKey(directory)).digest('hex')}`;
  const name = pathFlavor(directory).basename(directory).trim().slice(0, 100) || 'Filesystem root';
  db.prepare('INSERT OR IGNORE INTO imported_playlists (id, name) VALUES (?, ?)').run(id, name);
  return id;
}

/** Groups a library that predates imported playlists by the folders that hold at least two of its songs. */
export function backfillImportedPlaylists(db: DatabaseSync): void {
  const versions = storedShow(db).read()?.versions ?? [];
  const local = new Set(
    versions.filter(({ source, removedFromLibrary }) => !source && !removedFromLibrary).map(({ id }) => id),
  );
  const songs = db
    .prepare('SELECT id, path, source_path FROM media LEFT JOIN library_media_origins ON version_id = id')
    .all()
    .map((row) => {
      const directory = directoryOf(textOrNull(row.source_path) ?? textOf(row.path));
      return { id: textOf(row.id), directory, folder: directory === null ? null : directoryKey(directory) };
    })
    .filter(({ id }) => local.has(id));
  const songsIn = Map.groupBy(songs, ({ folder }) => folder);
  for (const { id, directory, folder } of songs) {
    const isShared = (songsIn.get(folder)?.length ?? 0) > 1;
    addImportedPlaylistItems(db, [id], isShared ? directory : null);
  }
}

/** A converted copy that the application keeps tells nothing of where its song came from. */
function directoryOf(path: string): string | null {
  const flavor = pathFlavor(path);
  if (!flavor.isAbsolute(path)) return null;
  const directory = flavor.dirname(path);
  const isManagedCopy =
    flavor.basename(path) === 'track.mp4' &&
    flavor.basename(directory).startsWith('track-') &&
    flavor.basename(flavor.dirname(directory)) === 'cdg-library';
  return isManagedCopy ? null : directory;
}

/** The path rules of the computer that a path comes from: a show may have moved from one to another. */
export function pathFlavor(path: string): typeof posix {
  return /^(?:[a-z]:[\\/]|\\\\)/i.test(path) ? win32 : posix;
}

export function directoryKey(directory: string): string {
  const flavor = pathFlavor(directory);
  const resolved = flavor.resolve(directory);
  return flavor === win32 ? resolved.normalize('NFC').toLowerCase() : resolved;
}
