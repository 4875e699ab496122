/*
 * Starts imports and runs the operations that change the files of the library, keeping state and
 * notices in step. Relinking and removing share `runFileOperation`, which admits one at a time,
 * shows how it went and raises `mediaRevision` after a success. Imports have a guard of their own.
 * Both kinds return failures as results instead of throwing, and `noticeOf` turns such a result
 * back into an exception for callers that want one.
 */
import type { ImportChoice, LibraryFileResult, LocalMediaRemoval } from '../../../../src/bridges/library.ts';
import type { Host } from '../host/host.ts';
import { isImporting } from './library-state.ts';

/** The import tells of its progress by itself. */
export async function importSongs({ bridge, state, notices }: Host, kind: ImportChoice): Promise<ImportStart> {
  // Covers both stages, the open picker and the job that runs after it. A refused call returns
  // before `dismiss`, so a notice on the screen stays.
  if (state.current.importPickerOpen || isImporting(state.current)) {
    return { ok: false, error: 'Wait for the current import to finish.' };
  }
  notices.dismiss();
  // Set before the first `await`, so that a second call finds it even when it comes immediately.
  state.change({ importPickerOpen: true });
  try {
    return { ok: true, cancelled: (await bridge.importFiles(kind)) === null };
  } catch (error) {
    // An `Error` without a message gets the general text, as does a thrown value that is no
    // `Error`.
    const text = (error instanceof Error && error.message) || 'Could not open the import picker.';
    notices.show(text, 'error');
    return { ok: false, error: text };
  } finally {
    // Cleared after a failure too, or no further import could start. From here on `isImporting`
    // guards by the progress of the job.
    state.change({ importPickerOpen: false });
  }
}

export type ImportStart =
  { readonly ok: true; readonly cancelled: boolean } | { readonly ok: false; readonly error: string };

export async function relinkLibraryMedia(host: Host, versionId: string): Promise<LibraryFileResult> {
  return runFileOperation(host, () => host.bridge.relinkMedia(versionId), {
    running: 'Checking the selected file…',
    done: 'Song file relinked.',
    refused: 'The song could not be relinked.',
    failed: 'The song could not be relinked. Try choosing its original video again.',
    change({ state }) {
      // Not missing any more, before the next look at the disk says so.
      const missingMedia = new Set(state.current.missingMedia);
      // Deletes from a copy, so whoever still holds the former set doesn't see it change.
      missingMedia.delete(versionId);
      state.change({ missingMedia });
    },
  });
}

export async function removeLibraryMedia(host: Host, removal: LocalMediaRemoval): Promise<LibraryFileResult> {
  return runFileOperation(host, () => host.bridge.removeLocalMedia(removal), {
    running: '',
    done: 'Library updated.',
    refused: 'Could not remove the selected library entries.',
    failed: 'Could not remove the selected library entries. Try again.',
    // The selected result may be among the removed ones, so nothing stays selected.
    change: ({ state }) => state.change({ selectedResultId: '' }),
  });
}

/** For a panel that says by itself how it ended. Empty: the host gave up. */
export function noticeOf(result: LibraryFileResult): string {
  if (!result.ok) throw new Error(result.error);
  // A cancelled result has no `notice`.
  return 'notice' in result ? result.notice : '';
}

export async function revealSongFile({ bridge, runAction }: Host, versionId: string): Promise<void> {
  await runAction(() => bridge.revealMedia(versionId), null);
}

interface FileOperation {
  readonly running: string;
  readonly done: string;
  /**
   * Shown when the host refuses without saying why, whereas `failed` is for a call that throws.
   */
  readonly refused: string;
  readonly failed: string;
  /**
   * Runs only after a success that was not cancelled, before `mediaRevision` is raised.
   */
  readonly change: (host: Host) => void;
}

async function runFileOperation(
  host: Host,
  operation: () => Promise<LibraryFileResult>,
  { running, done, refused, failed, change }: FileOperation,
): Promise<LibraryFileResult> {
  const { state, notices } = host;
  // Returns before the `try`, as the `finally` below would otherwise clear the flag of the
  // operation that is still running.
  if (state.current.fileOperationRunning) return { ok: false, error: 'Finish the current file operation first.' };
  state.change({ fileOperationRunning: true });
  notices.show(running, 'info');
  try {
    const result = await operation();
    if (!result.ok) {
      notices.show(result.error || refused, 'error');
    } else if ('cancelled' in result) {
      notices.dismiss();
    } else {
      change(host);
      // A refused or cancelled operation doesn't get here, so what was read of the files stays
      // valid.
      state.change({ mediaRevision: state.current.mediaRevision + 1 });
      notices.show(result.notice || done, 'success');
    }
    return result;
  } catch {
    notices.show(failed, 'error');
    return { ok: false, error: failed };
  } finally {
    state.change({ fileOperationRunning: false });
  }
}
