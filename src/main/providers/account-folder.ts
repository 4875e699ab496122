import { lstat, mkdir, realpath } from 'node:fs/promises';
import { join } from 'node:path';
import { removeLeftFolders } from '../../machine/own-folder.ts';
import { Refusal } from '../../shared/refusal.ts';

/**
 * The folder of an account's recordings, made where needed, with what killed downloads have left there removed. `occupied`:
 * the sentence for the host when something else stands in its place.
 */
export async function makeAccountFolder(root: string, accountScope: string, occupied: string): Promise<string> {
  await mkdir(root, { recursive: true, mode: 0o700 });
  if (!(await lstat(root)).isDirectory()) throw new Refusal(occupied);
  const folder = join(await realpath(root), accountScope);
  await mkdir(folder, { recursive: true, mode: 0o700 });
  if (!(await lstat(folder)).isDirectory()) throw new Refusal(occupied);
  removeLeftFolders(folder);
  return folder;
}
