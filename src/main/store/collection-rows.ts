import type { DatabaseSync, SQLOutputValue } from 'node:sqlite';
import type { CollectionsSnapshot, PerformanceHistoryEntry } from '../../domain/library/collections.ts';
import { textOf, textOrNull } from './row-values.ts';

export function readCollections(db: DatabaseSync): CollectionsSnapshot {
  const rows = <Item>(query: string, read: (row: Row) => Item) => db.prepare(query).all().map(read);
  return {
    playlists: rows('SELECT id, name, singer_id FROM playlists ORDER BY rowid', (row) => ({
      id: textOf(row.id),
      name: textOf(row.name),
      singerId: textOrNull(row.singer_id),
    })),
    items: rows('SELECT playlist_id, version_id FROM playlist_items ORDER BY rowid', readItem),
    history: rows('SELECT * FROM performance_history ORDER BY rowid DESC', readPerformance),
    imported: {
      playlists: rows('SELECT id, name FROM imported_playlists ORDER BY rowid', (row) => ({
        id: textOf(row.id),
        name: textOf(row.name),
      })),
      items: rows('SELECT playlist_id, version_id FROM imported_playlist_items ORDER BY rowid', readItem),
    },
    everPlaylistedVersionIds: rows('SELECT version_id FROM playlist_activity ORDER BY rowid', (row) =>
      textOf(row.version_id),
    ),
  };
}

type Row = Readonly<Record<string, SQLOutputValue>>;

function readItem(row: Row) {
  return { playlistId: textOf(row.playlist_id), versionId: textOf(row.version_id) };
}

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
