import { existsSync } from 'node:fs';
import { ImportFileError } from './hash-import-file.ts';
import type { HashFailure } from './hash-worker.ts';

/** Its message is what the host reads beside the file. */
export class KaraokeImportFileError extends Error {
  override readonly name = 'KaraokeImportFileError';
}

const FILE_FAILURES: Readonly<Record<HashFailure, string>> = {
  missing: 'The file is no longer available. Check its location or cloud sync.',
  permission: 'The file could not be read. Check file permissions and cloud sync.',
  unavailable: 'The file is unavailable. Check the drive or cloud connection and try again.',
  empty: 'The file is empty and cannot be imported.',
  'not-file': 'The source is not a regular file.',
  changed: 'The file changed while being imported. Wait for sync to finish and retry.',
  unknown: 'The file could not be read. Check its drive, permissions, and cloud availability.',
};

export const SAVE_FAILED = 'The song could not be saved. Check available space and try again.';

/** The name of such a video tells neither title nor artist. */
export const MADE_FROM_PAIR =
  'This video was made from CD+G or LRC files. Import those files: they bring the song with its name.';

const UNREADABLE_NAME = 'The name contains characters that cannot be read. Rename it and try again.';

/** Letters that aren't Unicode arrive as this sign, and the name that comes out leads nowhere. */
export function unreadableName(path: string): string | null {
  return path.includes('\uFFFD') && !existsSync(path) ? UNREADABLE_NAME : null;
}

export function failureMessage(error: unknown): string {
  if (error instanceof KaraokeImportFileError) return error.message;
  return error instanceof ImportFileError ? FILE_FAILURES[error.reason] : SAVE_FAILED;
}
