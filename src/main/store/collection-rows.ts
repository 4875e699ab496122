/*
 * Turns the rows of six playlist tables into one snapshot, each table through its own remembered
 * reader. The readers are made once for a database and kept in the returned function, so call
 * `rememberCollections` once and that function for each snapshot: a new set of readers would
 * remember nothing.
 */
import type { DatabaseSync } from 'node:sqlite';
import type { CollectionsSnapshot, PerformanceHistoryEntry } from '../../domain/library/collections.ts';
import { type Row, rememberTable } from './remembered-table.ts';
import { textOf, textOrNull } from './row-values.ts';

/** What didn't change since the last snapshot is the same in the next. */
export function rememberCollections(db: DatabaseSync): () => CollectionsSnapshot {
  const playlists = rememberTable(db, 'playlists', (row) => ({
    id: textOf(row.id),
    name: textOf(row.name),
    singerId: textOrNull(row.singer_id),
  }));
  const items = rememberTable(db, 'playlist_items', readItem);
  const performances = rememberTable(db, 'performance_history', readPerformance);
  const importedPlaylists = rememberTable(db, 'imported_playlists', (row) => ({
    id: textOf(row.id),
    name: textOf(row.name),
  }));
  const importedItems = rememberTable(db, 'imported_playlist_items', readItem);
  const activity = rememberTable(db, 'playlist_activity', (row) => textOf(row.version_id));

  // `toReversed` copies, so the remembered performances keep their order while the history begins
  // with the last row.
  return () => ({
    playlists: playlists(),
    items: items(),
    history: performances().toReversed(),
    imported: { playlists: importedPlaylists(), items: importedItems() },
    everPlaylistedVersionIds: activity(),
  });
}

function readItem(row: Row) {
  return { playlistId: textOf(row.playlist_id), versionId: textOf(row.version_id) };
}

/**
 * An outcome other than 'skipped' is read as 'completed', even one that is unknown. A performance
 * without a singer's id still has the name.
 */
function readPerformance(row: Row): PerformanceHistoryEntry {
  return {
    generationId: textOf(row.generation_id),
    singerId: textOrNull(row.singer_id),
    singer: textOf(row.singer),
    versionId: textOf(row.version_id),
    title: textOf(row.title),
    artist: textOf(row.artist),
    outcome: row.outcome === 'skipped' ? 'skipped' : 'completed',
    at: textOf(row.performed_at),
  };
}
