/*
 * Turns the result of a history export or of its cleanup into the two fields the page keeps:
 * whether a cleanup is still due, and the sentence to show.
 */
import type { HistoryExportResult } from '../../../../src/bridges/exports.ts';
import type { PageState } from './page-state.ts';

export const NO_HISTORY_MATCHES = 'No performances match the current search and singer filter.';

/** How an export ended, as far as the page keeps it. */
export function historyOutcome(
  result: HistoryExportResult,
): Pick<PageState, 'historyCleanupNeeded' | 'historyMessage'> {
  // Any status but cleanup-needed clears the flag, which is how a successful retry makes exporting
  // possible again.
  return { historyCleanupNeeded: result.status === 'cleanup-needed', historyMessage: messageOf(result) };
}

function messageOf(result: HistoryExportResult): string {
  switch (result.status) {
    case 'saved':
      return `Exported ${result.count} ${result.count === 1 ? 'performance' : 'performances'} to CSV.`;
    case 'cleanup-needed':
      // With published true it reads "CSV saved, but temporary export cleanup needs attention."
      return `${result.published ? 'CSV saved, but' : 'CSV not saved;'} temporary export cleanup needs attention.`;
    case 'already-exists':
      return 'That file already exists. Choose a new filename; existing files are never replaced.';
    case 'no-results':
      return NO_HISTORY_MATCHES;
    case 'cancelled':
      // Cancelling is the host's own choice: the status line just stays empty.
      return '';
    case 'busy':
      return 'Another history export is in progress.';
    default:
      return 'Could not export history. Check the destination, free space and hard-link support, then choose a new filename.';
  }
}
