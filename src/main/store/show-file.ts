import { DatabaseSync } from 'node:sqlite';
import { pathToFileURL } from 'node:url';

/**
 * On macOS a file that is written may still lie in the drive's cache: a power cut while the log goes over into the
 * database would damage it. Elsewhere this changes nothing.
 */
export const SAFE_FROM_POWER_CUTS = 'PRAGMA checkpoint_fullfsync = ON';

/** Opens a file that may come from anywhere: what its schema defines may call nothing but harmless functions. */
export function openShowFile(path: string | URL, options: { readonly readOnly: boolean }): DatabaseSync {
  const db = new DatabaseSync(path, options);
  db.exec(`PRAGMA trusted_schema = OFF; ${SAFE_FROM_POWER_CUTS}`);
  return db;
}

/** A second connection, which reads the show of one moment while the first one goes on writing. */
export function openReaderBeside(db: DatabaseSync): DatabaseSync {
  const path = db.location();
  if (path === null) throw new Error('Only a database in a file can be read beside its connection.');
  return openShowFile(path, { readOnly: true });
}

/** Opens a file that no process writes to. Nothing appears beside it, not even when it was left in WAL mode. */
export function openRestingShowFile(path: string): DatabaseSync {
  return openShowFile(restingFile(path), { readOnly: true });
}

/** Gives another connection the tables of such a file, under this name. */
export function attachRestingShowFile(db: DatabaseSync, path: string, name: string): void {
  db.prepare('ATTACH ? AS ?').run(restingFile(path).href, name);
}

function restingFile(path: string): URL {
  const url = pathToFileURL(path);
  url.searchParams.set('immutable', '1');
  return url;
}
