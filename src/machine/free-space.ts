import { statfs } from 'node:fs/promises';

const FULL_BYTES = 1024 * 1024;

/** What this user can still write to the drive of a folder. */
export async function freeBytes(folder: string): Promise<number> {
  const { bavail, bsize } = await statfs(folder);
  return bavail * bsize;
}

/** For programs that only say that they failed. Ask it before their files are removed. */
export async function isDriveFull(folder: string): Promise<boolean> {
  return (await freeBytes(folder)) < FULL_BYTES;
}
