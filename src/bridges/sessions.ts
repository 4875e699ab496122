import { listener, request } from './members.ts';

/**
 * "cleanup-needed": a temporary folder could not be removed; until the host retries, nothing more is saved. "published"
 * says whether the session itself was saved.
 */
export type SessionBackupResult =
  | { readonly status: 'saved' | 'cancelled' | 'failed' }
  | { readonly status: 'cleanup-needed'; readonly published: boolean };

export interface ShowRestoreResult {
  readonly status: 'unavailable' | 'busy' | 'cancelled' | 'invalid-backup' | 'failed' | 'restarting';
}

/** The whole show as one file. The main process asks for the name, and before it replaces the show. */
export const sessions = {
  backupShow: request<readonly [], SessionBackupResult>('host:backup-show'),
  /** The name is chosen; from here on it takes as long as the drive needs. */
  onBackupSaving: listener<readonly []>('host:backup-saving'),
  retryBackupCleanup: request<readonly [], SessionBackupResult>('host:backup-cleanup'),
  restoreShow: request<readonly [], ShowRestoreResult>('host:restore-show'),
};
