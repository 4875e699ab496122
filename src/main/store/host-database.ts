import { randomUUID } from 'node:crypto';
import { lstat, mkdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { Refusal } from '../../shared/refusal.ts';
import { migrateReservedShowSchema } from './migration.ts';
import { SHOW_SCHEMA_VERSION } from './schema.ts';
import { inspectShowUpgrade } from './schema-check.ts';
import { openShowFile } from './show-file.ts';
import { createShowSnapshot } from './show-snapshot.ts';

/** Opens the show database at the current schema. An older show is saved under another name before it is changed. */
export async function openHostShowDatabase(filename: string): Promise<DatabaseSync> {
  const db = openShowFile(filename, { readOnly: false });
  try {
    // From here on nobody else writes, so the backup holds exactly what is upgraded.
    db.exec('BEGIN IMMEDIATE');
    const { current, hasShow } = inspectShowUpgrade(db);
    if (hasShow && current < SHOW_SCHEMA_VERSION) await backUpBeforeUpgrade(filename, current);
    migrateReservedShowSchema(db, current);
    db.exec('COMMIT');
    return db;
  } catch (failure) {
    // Closing takes back what isn't committed.
    db.close();
    if (isNoDatabase(failure)) throw new Refusal('This is not a recognizable show database.');
    throw failure;
  }
}

function isNoDatabase(failure: unknown): boolean {
  return failure instanceof Error && 'errcode' in failure && failure.errcode === 26;
}

async function backUpBeforeUpgrade(filename: string, version: number): Promise<void> {
  try {
    await saveUpgradeSnapshot(filename, version);
  } catch (cause) {
    const refusal = new Refusal(
      'The show upgrade stopped because its backup could not be saved and verified. Check space and write access to the show-upgrade-backups folder in your app data, then reopen the app.',
    );
    refusal.cause = cause;
    throw refusal;
  }
}

/**
 * The backup must be a sound database of its version. A show that breaks a rule inside is kept as it is: refusing it
 * would lock the host out of a show that still opens.
 */
export async function saveUpgradeSnapshot(filename: string, version: number): Promise<void> {
  const folder = join(dirname(filename), 'show-upgrade-backups');
  await mkdir(folder, { recursive: true, mode: 0o700 });
  if (!(await isPrivateFolder(folder))) throw new Refusal('The show upgrade backup directory must be private.');
  // A second connection: the first one holds a transaction, in which SQLite copies nothing.
  using db = openShowFile(filename, { readOnly: true });
  const name = `show-v${version}-before-v${SHOW_SCHEMA_VERSION}-${randomUUID()}.sqlite`;
  await createShowSnapshot(db, join(folder, name), 'file');
}

/** True for a real folder that only its owner can use. Windows keeps its rights elsewhere. */
export async function isPrivateFolder(path: string): Promise<boolean> {
  const found = await lstat(path);
  return found.isDirectory() && (process.platform === 'win32' || (found.mode & 0o077) === 0);
}
