import { lstatSync, type Stats } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import type { MediaLocationReason } from '../../../bridges/library.ts';
import { errorCode } from '../../../shared/failure.ts';

/** Why a song's file can't be used; null: it can. */
export async function inspectMediaLocation(path: string): Promise<MediaLocationReason | null> {
  if (!isAbsolute(path)) return 'invalid';
  try {
    return reasonIn(await lstat(path));
  } catch (error) {
    return reasonOf(error);
  }
}

/** The same for a thread that has nothing else to do. */
export function inspectMediaLocationNow(path: string): MediaLocationReason | null {
  if (!isAbsolute(path)) return 'invalid';
  try {
    return reasonIn(lstatSync(path));
  } catch (error) {
    return reasonOf(error);
  }
}

function reasonIn(status: Stats): MediaLocationReason | null {
  return status.isFile() && status.size > 0 ? null : 'invalid';
}

function reasonOf(error: unknown): MediaLocationReason {
  return ['ENOENT', 'ENOTDIR'].includes(errorCode(error)) ? 'missing' : 'unavailable';
}
