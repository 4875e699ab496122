/*
 * Runs three backups in a row against a host with scripted replies and checks the notice and the
 * cleanup flag after them.
 */
import { expect, test, vi } from 'vitest';
import type { SessionBackupResult } from '../../../../src/bridges/sessions.ts';
import { startHost } from '../host/host.fixture.ts';
import { backUpShow } from './show-backup.ts';

test('what a backup left over is cleared away before the next one', async () => {
  const replies: SessionBackupResult[] = [{ status: 'cleanup-needed', published: true }, { status: 'saved' }];
  // Both bridge calls draw from the same queue, so the replies come in order whichever is called.
  // Once it is empty the answer is 'cancelled'.
  const answer = async () => replies.shift() ?? { status: 'cancelled' as const };
  const retryBackupCleanup = vi.fn(answer);
  const host = startHost({ backupShow: answer, retryBackupCleanup });
  await backUpShow(host);
  expect(host.state.current.notice).toEqual({
    message:
      'The backup was saved, but temporary backup cleanup needs attention. Retry cleanup before creating another backup.',
    tone: 'error',
  });
  await backUpShow(host);
  // The second request went to the cleanup, not to a new backup, because the first reply had set
  // the flag.
  expect(retryBackupCleanup).toHaveBeenCalledOnce();
  expect(host.state.current).toMatchObject({ backupCleanupNeeded: false, notice: { tone: 'success' } });
  await backUpShow(host);
  // A cancelled backup has an empty text and leaves no notice, not even the earlier success.
  expect(host.state.current.notice).toBe(null);
});
