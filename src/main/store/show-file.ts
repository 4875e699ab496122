import { DatabaseSync } from 'node:sqlite';

/** Opens a file that may come from anywhere: what its schema defines may call nothing but harmless functions. */
export function openShowFile(path: string, options: { readonly readOnly: boolean }): DatabaseSync {
  const db = new DatabaseSync(path, options);
  db.exec('PRAGMA trusted_schema = OFF');
  return db;
}
