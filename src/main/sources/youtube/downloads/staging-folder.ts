import { readdir, rm, rmdir } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { OwnFolder } from '../../../../machine/own-folder.ts';
import { errorCode } from '../../../../shared/failure.ts';

/** How the name of a folder begins in which a video arrives. It lies beside the video's place. */
export const STAGING = '.qmr-youtube-';
/** The only other file there than the downloader's. */
export const STAGED_MARKER = 'ownership.json';

/** Why such a folder was left: a lock, something in it that isn't ours, or a downloader that may still write there. */
export type LeftBecause = 'busy' | 'changed' | 'worker';

const PAUSES_MS = [0, 80, 180, 350, 750];
const PASSING = new Set(['EBUSY', 'EPERM', 'EACCES', 'ENOTEMPTY']);
const OURS = /^video\.[\w.-]+$/;

/** Null: it is gone. */
export async function removeStaging(folder: OwnFolder): Promise<LeftBecause | null> {
  for (const pause of PAUSES_MS) {
    await wait(pause);
    try {
      await removeAll(folder);
      return null;
    } catch (error) {
      if (!PASSING.has(errorCode(error))) return 'changed';
    }
  }
  return 'busy';
}

async function removeAll({ path, isThere }: OwnFolder): Promise<void> {
  if (!(await isThere())) return;
  const entries = await readdir(path, { withFileTypes: true });
  if (entries.some((entry) => !entry.isFile() || (entry.name !== STAGED_MARKER && !OURS.test(entry.name)))) {
    throw new Error('There is something in the folder that no download puts there.');
  }
  for (const { name } of entries) await rm(join(path, name), { force: true });
  await rmdir(path);
}
