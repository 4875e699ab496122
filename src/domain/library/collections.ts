/** The host's own playlist. */
export const KJ_PICKS_ID = 'kj-picks';
/** The imported playlist of local songs that belong to no other. */
export const IMPORTED_OTHER_ID = 'imported-other';

/** One performance that was completed or skipped. */
export interface PerformanceHistoryEntry {
  readonly generationId: string;
  /** Null: a song without a singer. */
  readonly singerId: string | null;
  /** The singers' names, empty without a singer. */
  readonly singer: string;
  readonly versionId: string;
  readonly title: string;
  readonly artist: string;
  readonly outcome: 'completed' | 'skipped';
  /** ISO time. */
  readonly at: string;
}

export interface Playlist {
  readonly id: string;
  readonly name: string;
  /** Null for the host's playlist. */
  readonly singerId: string | null;
}

export interface PlaylistItem {
  readonly playlistId: string;
  readonly versionId: string;
}

export interface ImportedPlaylist {
  readonly id: string;
  readonly name: string;
}

export interface CollectionsSnapshot {
  readonly playlists: readonly Playlist[];
  readonly items: readonly PlaylistItem[];
  /** Newest first. */
  readonly history: readonly PerformanceHistoryEntry[];
  readonly imported: { readonly playlists: readonly ImportedPlaylist[]; readonly items: readonly PlaylistItem[] };
  readonly everPlaylistedVersionIds: readonly string[];
}

export type PlaylistAction =
  | { readonly type: 'create-imported'; readonly id: string; readonly name: string }
  | { readonly type: 'rename-imported'; readonly playlistId: string; readonly name: string }
  | { readonly type: 'create'; readonly id: string; readonly name: string; readonly singerId: string }
  | { readonly type: 'move-imported' | 'add' | 'remove'; readonly playlistId: string; readonly versionId: string };
