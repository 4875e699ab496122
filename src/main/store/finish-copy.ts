import { openShowFile } from './show-file.ts';
import { inspectShowFile, inspectShowSnapshot } from './show-inspection.ts';

/** 'show': a sound file with a show that keeps every rule. 'file': a sound file, whatever its show holds. */
export type Inspection = 'show' | 'file';

/** Makes a fresh copy of a database independent of other files, and refuses one that could not be opened again. */
export function finishCopy(copy: string, inspection: Inspection): void {
  using db = openShowFile(copy, { readOnly: false });
  if (db.prepare('PRAGMA journal_mode = DELETE').get()?.journal_mode !== 'delete') {
    throw new Error('Could not make the backup a standalone database.');
  }
  if (inspection === 'show') inspectShowSnapshot(db);
  else inspectShowFile(db);
}
