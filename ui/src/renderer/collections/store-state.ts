import type { CollectionsSnapshot } from '../../../../src/domain/library/collections.ts';

export interface StoreState {
  /** Playlists and history. */
  readonly collections: CollectionsSnapshot;
  /** A song is being starred, or loses its star. */
  readonly kjPicksChanging: boolean;
  readonly backupRunning: boolean;
  /** The last backup has left something over that must be cleared away before the next. */
  readonly backupCleanupNeeded: boolean;
}

export const INITIAL_STORE_STATE: StoreState = {
  collections: {
    playlists: [],
    items: [],
    history: [],
    imported: { playlists: [], items: [] },
    everPlaylistedVersionIds: [],
  },
  kjPicksChanging: false,
  backupRunning: false,
  backupCleanupNeeded: false,
};
