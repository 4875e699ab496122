import { lstat } from 'node:fs/promises';
import { Refusal } from '../../../../shared/refusal.ts';
import type { Running } from '../../../running.ts';

/** False also for a link to one. */
export function isFolder(path: string): Promise<boolean> {
  return lstat(path).then(
    (status) => status.isDirectory(),
    () => false,
  );
}

/** Shows it in the system's file manager. */
export async function openCacheFolder({ desktop }: Running, folder: string): Promise<void> {
  if (!(await isFolder(folder))) {
    throw new Refusal('Download a video first, or choose an existing cache folder in Preferences.');
  }
  await desktop.programs.openFolder(folder).catch((cause: unknown) => {
    throw new Refusal('The download folder could not be opened.', { cause });
  });
}
