import { randomUUID } from 'node:crypto';
import { closeSync, fsyncSync, openSync, rmSync, writeFileSync } from 'node:fs';
import { rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { failureWith } from '../shared/failure.ts';
import { entriesOf } from './entries.ts';
import { rename, renameNow } from './rename.ts';

const OWNER_ONLY = 0o600;
const TEMPORARY = /\.[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}\.tmp$/;

/**
 * Puts new content in the place of a file, whole or not at all, also when the power fails. Only its owner can read it.
 * `beforeReplacing` runs when the new content is safely on the disk and the old file still stands.
 */
export async function replaceFile(
  path: string,
  content: string | Uint8Array,
  beforeReplacing: () => Promise<void> = async () => {},
): Promise<void> {
  const temporary = temporaryFor(path);
  try {
    await writeFile(temporary, content, { flag: 'wx', mode: OWNER_ONLY, flush: true });
    await beforeReplacing();
    await rename(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw failureWith(path, error);
  }
}

/** The same for a small file whose writer can't wait. */
export function replaceFileNow(path: string, content: string, beforeReplacing: () => void = () => {}): void {
  const temporary = temporaryFor(path);
  try {
    const file = openSync(temporary, 'wx', OWNER_ONLY);
    try {
      writeFileSync(file, content);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    beforeReplacing();
    renameNow(temporary, path);
  } catch (error) {
    removeQuietly(temporary);
    throw failureWith(path, error);
  }
}

/** What writers that were killed have left in a folder. Call it before this process writes there. */
export function removeUnfinishedFiles(folder: string): void {
  for (const entry of entriesOf(folder)) {
    if (entry.isFile() && TEMPORARY.test(entry.name)) removeQuietly(join(folder, entry.name));
  }
}

function temporaryFor(path: string): string {
  return `${path}.${randomUUID()}.tmp`;
}

/** What went wrong before matters more than a file that stays behind. */
function removeQuietly(path: string): void {
  try {
    rmSync(path, { force: true });
  } catch {}
}
