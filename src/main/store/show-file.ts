import { DatabaseSync } from 'node:sqlite';
import { pathToFileURL } from 'node:url';

/** Opens a file that may come from anywhere: what its schema defines may call nothing but harmless functions. */
export function openShowFile(path: string | URL, options: { readonly readOnly: boolean }): DatabaseSync {
  const db = new DatabaseSync(path, options);
  db.exec('PRAGMA trusted_schema = OFF');
  return db;
}

/** Opens a file that nobody writes to. Nothing appears beside it, not even when it was left in WAL mode. */
export function openRestingShowFile(path: string): DatabaseSync {
  const url = pathToFileURL(path);
  url.searchParams.set('immutable', '1');
  return openShowFile(url, { readOnly: true });
}
