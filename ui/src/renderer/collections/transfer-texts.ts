/*
 * Turns the results of playlist exports, previews and imports into what the host reads. Exports
 * give a whole message, while previews and imports give just the problem text, since their good
 * outcomes are handled by the caller. The texts depend on nothing but the result, so they can be
 * changed without touching the transfer itself.
 */
import type { PlaylistExportResult, PlaylistImportResult, PlaylistPreview } from '../../../../src/bridges/exports.ts';
import type { PlaylistMatch } from '../../../../src/domain/library/playlist-match.ts';
import { songCount } from './songs-of-playlists.ts';

/** What stands below the buttons: one of the two is empty. */
export interface TransferMessage {
  readonly status: string;
  readonly problem: string;
}

/**
 * Spread into a state, it clears both texts at once.
 */
export const NO_MESSAGE: TransferMessage = { status: '', problem: '' };

/**
 * Typed by the match status, so a new status without a label fails the type check.
 */
export const PLAYLIST_MATCH_LABELS: Readonly<Record<PlaylistMatch['status'], string>> = {
  matched: 'Exact match',
  unavailable: 'Unavailable in this library',
  ambiguous: 'Multiple exact matches',
  unidentified: 'No recording identity',
  duplicate: 'Duplicate entry',
};

const BUSY = 'Finish the current playlist transfer first.';

export function exportMessage(result: PlaylistExportResult): TransferMessage {
  switch (result.status) {
    case 'saved': {
      // Left out at zero. With 1 song exported and 2 omitted, the host reads "Exported 1 song. 2
      // omitted by library policy or unavailable."
      const omitted = result.omitted === 0 ? '' : ` ${result.omitted} omitted by library policy or unavailable.`;
      return { status: `Exported ${songCount(result.count)}.${omitted}`, problem: '' };
    }
    case 'cancelled':
      return NO_MESSAGE;
    // Says nothing yet about success: the playlist may have been saved with just the leftovers
    // remaining, so the text tells both things.
    case 'cleanup-needed': {
      const outcome = result.published ? 'Playlist saved.' : 'Playlist could not be saved.';
      return { status: '', problem: `${outcome} Temporary export cleanup needs attention.` };
    }
    case 'already-exists':
      return { status: '', problem: 'That file already exists. Choose a new filename.' };
    case 'too-large':
      return {
        status: '',
        problem: 'That playlist is too large to export. Use up to 1,000 entries in a 1 MiB file.',
      };
    case 'busy':
      return { status: '', problem: BUSY };
    default:
      return {
        status: '',
        problem: 'Could not export this playlist. Choose a new JSON filename on storage that supports hard links.',
      };
  }
}

export function previewProblem({ status }: PlaylistPreview): string {
  // Closing the file dialog is no problem, and a ready preview is shown instead of a message.
  if (status === 'ready' || status === 'cancelled') return '';
  return status === 'busy' ? BUSY : 'Choose a valid Melvane playlist JSON file that is no larger than 1 MiB.';
}

/**
 * Success is excluded from the keys because its text needs the counts of the import.
 */
export const IMPORT_PROBLEMS: Readonly<Record<Exclude<PlaylistImportResult['status'], 'imported'>, string>> = {
  stale: 'The library or preview changed. Choose the file again to review current matches.',
  failed: 'Could not apply this preview. Reopen Collections and check the list before trying again.',
  'no-matches': 'There are no exact matches to add.',
  busy: BUSY,
  invalid: 'Choose an active singer and a playlist name.',
};
