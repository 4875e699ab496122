import { lstat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import type { MediaLocationReason } from '../../bridges/library.ts';
import { errorCode } from './error-code.ts';

export type Inspect = (path: string) => Promise<{ isFile(): boolean; readonly size: number }>;

/** Why a song's file can't be used; null: it can. */
export async function inspectMediaLocation(
  path: string,
  inspect: Inspect = lstat,
): Promise<MediaLocationReason | null> {
  if (!isAbsolute(path)) return 'invalid';
  try {
    const status = await inspect(path);
    return status.isFile() && status.size > 0 ? null : 'invalid';
  } catch (error) {
    return ['ENOENT', 'ENOTDIR'].includes(errorCode(error)) ? 'missing' : 'unavailable';
  }
}

/** The last part of a path, whichever computer it comes from. */
export function filenameOf(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}
