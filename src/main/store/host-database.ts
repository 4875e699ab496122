import { randomUUID } from 'node:crypto';
import type { Stats } from 'node:fs';
import { lstat, mkdir, mkdtemp, rmdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { createOwnerOnly } from '../../machine/create-owner-only.ts';
import { Refusal } from '../../shared/refusal.ts';
import { DAMAGED, DamagedShow, refuseDamage } from './damage-check.ts';
import { migrateReservedShowSchema } from './migration.ts';
import { SHOW_SCHEMA_VERSION } from './schema.ts';
import { inspectShowUpgrade } from './schema-check.ts';
import { openShowFile } from './show-file.ts';
import { createShowSnapshot } from './show-snapshot.ts';

/** Results of SQLite. */
const CORRUPT = 11;
const NOT_A_DATABASE = 26;

/** Opens the show database at the current schema. An older show is saved under another name before it is changed. */
export async function openHostShowDatabase(filename: string): Promise<DatabaseSync> {
  createOwnerOnly(filename);
  const db = openShowFile(filename, { readOnly: false });
  try {
    // From here on no other process writes, so the backup holds exactly what is upgraded.
    db.exec('BEGIN IMMEDIATE');
    const { current, hasShow } = inspectShowUpgrade(db);
    if (hasShow && current < SHOW_SCHEMA_VERSION) await backUpBeforeUpgrade(filename, current);
    migrateReservedShowSchema(db, current);
    refuseDamage(db);
    db.exec('COMMIT');
    return db;
  } catch (failure) {
    // Closing takes back what isn't committed.
    db.close();
    throw told(failure);
  }
}

/** The failure as the host should read it, but for the name of the file. */
function told(failure: unknown): unknown {
  const code = failure instanceof Error && 'errcode' in failure ? Number(failure.errcode) & 0xff : null;
  if (code === NOT_A_DATABASE) return new Refusal('This is not a recognizable show database.');
  if (code !== CORRUPT && !(failure instanceof DamagedShow)) return failure;
  const finding = failure instanceof DamagedShow ? failure.message : DAMAGED;
  return new Refusal(`${finding} Put a saved session in its place, then reopen the app.`);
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

/** True for a real folder that only its owner can use, as far as the drive keeps rights. Windows has them elsewhere. */
export async function isPrivateFolder(path: string): Promise<boolean> {
  const found = await lstat(path);
  return found.isDirectory() && (process.platform === 'win32' || isOwnerOnly(found) || !(await keepsRights(path)));
}

function isOwnerOnly({ mode }: Stats): boolean {
  return (mode & 0o077) === 0;
}

/** Drives as exFAT show the same rights on everything, whatever was asked for. */
async function keepsRights(folder: string): Promise<boolean> {
  const probe = await mkdtemp(join(folder, '.qmr-rights-'));
  try {
    return isOwnerOnly(await lstat(probe));
  } finally {
    await rmdir(probe);
  }
}
