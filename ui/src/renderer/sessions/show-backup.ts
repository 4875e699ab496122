/*
 * Runs the backup and the restore of a show and turns their replies into words for the host. A
 * backup keeps two flags in the host state: one bars a second run, the other sends the next
 * request to the cleanup. A restore leaves its running to runAction and merely looks up the reply
 * for the status it gets.
 */
import type { SessionBackupResult, ShowRestoreResult } from '../../../../src/bridges/sessions.ts';
import type { ActionReply } from '../host/action-runner.ts';
import type { Host } from '../host/host.ts';

/** While a backup has left something over, asking for the next one first clears that away. */
export async function backUpShow({ bridge, state, notices }: Host): Promise<void> {
  const { backupRunning, backupCleanupNeeded } = state.current;
  // Called below without the bridge in front, so these functions can't rely on this.
  const operation = backupCleanupNeeded ? bridge.retryBackupCleanup : bridge.backupShow;
  // No await lies between this check and setting the flag, so a second press can't slip in
  // between.
  if (backupRunning) return;
  notices.dismiss();
  state.change({ backupRunning: true });
  try {
    const reply = await operation();
    // A clean-up that succeeds clears the flag; one that throws leaves it set, and the next
    // request tries the clean-up again.
    state.change({ backupCleanupNeeded: reply.status === 'cleanup-needed' });
    // A cancelled backup comes here with the error tone, but its text is empty.
    notices.show(backupText(reply), reply.status === 'saved' ? 'success' : 'error');
  } catch {
    notices.show('Backup could not be completed. Please try again.', 'error');
  } finally {
    // In finally, so a thrown error can't leave the flag set and block later backups.
    state.change({ backupRunning: false });
  }
}

function backupText(reply: SessionBackupResult): string {
  switch (reply.status) {
    case 'saved':
      return 'Show backup saved. Video files and preferences are not included. Protect the backup using your destination folder permissions.';
    case 'failed':
      return 'Backup could not be completed. Choose a new filename on a supported local drive and try again; existing files are never overwritten.';
    case 'cleanup-needed':
      // A published backup is there despite the leftovers, so the text reads 'was saved';
      // otherwise it reads 'was not saved'.
      return `The backup was ${reply.published ? '' : 'not '}saved, but temporary backup cleanup needs attention. Retry cleanup before creating another backup.`;
    case 'cancelled':
      return '';
  }
}

export async function restoreShowBackup({ bridge, runAction }: Host): Promise<void> {
  // A status picks its finished reply from the table, so a refused restore is returned as ok:
  // false and not thrown.
  await runAction(async () => RESTORE_ENDS[(await bridge.restoreShow()).status], null);
}

/**
 * Shared by two statuses below. It must stand above the table, which reads it as soon as the
 * module loads.
 */
const NOT_STARTED: ActionReply = {
  ok: false,
  error: 'Show restore could not start. Check app data permissions and available space, then try again.',
};

const RESTORE_ENDS: Readonly<Record<ShowRestoreResult['status'], ActionReply>> = {
  cancelled: { ok: true, cancelled: true },
  restarting: { ok: true, notice: 'Restarting Melvane to restore the checked backup…' },
  busy: {
    ok: false,
    error: 'Stop playback and finish the active import, relink or backup before restoring a show.',
  },
  'invalid-backup': {
    ok: false,
    error: 'Choose a complete, compatible Melvane show backup. The selected file could not be verified.',
  },
  unavailable: NOT_STARTED,
  failed: NOT_STARTED,
};
