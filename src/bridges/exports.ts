import type { PlaylistDestination, PlaylistMatch } from '../domain/library/playlist-match.ts';
import { request } from './members.ts';

/**
 * "cleanup-needed": a temporary folder could not be removed; until the host retries, nothing more is exported.
 * "published" says whether the file itself was saved.
 */
export type UnsavedExport =
  | { readonly status: 'busy' | 'cancelled' | 'failed' | 'already-exists' }
  | { readonly status: 'cleanup-needed'; readonly published: boolean };

/** Both empty: the whole history. */
export interface HistoryExportFilter {
  readonly query: string;
  readonly singerId: string;
}

export type HistoryExportResult =
  | UnsavedExport
  | { readonly status: 'invalid-filter' | 'no-results' }
  | { readonly status: 'saved'; readonly count: number };

export interface HistoryExportStatus {
  readonly cleanupNeeded: boolean;
  readonly published: boolean;
}

export type PlaylistExportResult =
  | UnsavedExport
  | { readonly status: 'invalid' | 'too-large' }
  /** "omitted": songs of the playlist that the show doesn't allow. */
  | { readonly status: 'saved'; readonly count: number; readonly omitted: number };

export interface PreviewedSong {
  readonly title: string;
  readonly artist: string;
  readonly status: PlaylistMatch['status'];
}

export type PlaylistPreview =
  | { readonly status: 'busy' | 'cancelled' | 'invalid' | 'failed' }
  | {
      readonly status: 'ready';
      /** Names this preview when it is applied or discarded. */
      readonly token: string;
      readonly name: string;
      readonly songs: readonly PreviewedSong[];
    };

export type PlaylistImportResult =
  /** "stale": the library is another one since the preview, or the preview is too old. */
  | { readonly status: 'busy' | 'stale' | 'invalid' | 'no-matches' | 'failed' }
  | { readonly status: 'imported'; readonly playlistId: string; readonly added: number; readonly skipped: number };

/** History and playlists, written to files for others; and playlists from such files. The main process asks for the name. */
export const exports = {
  exportHistory: request<readonly [filter: HistoryExportFilter], HistoryExportResult>('host:export-history'),
  historyExportStatus: request<readonly [], HistoryExportStatus>('host:history-export-status'),
  retryHistoryExportCleanup: request<readonly [], HistoryExportResult>('host:history-export-cleanup'),
  exportPlaylist: request<readonly [playlistId: string], PlaylistExportResult>('host:export-playlist'),
  retryPlaylistExportCleanup: request<readonly [], PlaylistExportResult>('host:playlist-export-cleanup'),
  previewPlaylist: request<readonly [], PlaylistPreview>('host:preview-playlist'),
  discardPlaylistPreview: request<readonly [token: string], void>('host:discard-playlist-preview'),
  applyPlaylist: request<readonly [token: string, destination: PlaylistDestination], PlaylistImportResult>(
    'host:apply-playlist',
  ),
};
