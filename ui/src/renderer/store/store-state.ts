export interface StoreState {
  readonly backupRunning: boolean;
  /** The last backup has left something over that must be cleared away before the next. */
  readonly backupCleanupNeeded: boolean;
}

export const INITIAL_STORE_STATE: StoreState = { backupRunning: false, backupCleanupNeeded: false };
