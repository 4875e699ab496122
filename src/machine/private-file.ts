import type { BigIntStats } from 'node:fs';
import { lstat } from 'node:fs/promises';

const OPEN_TO_OTHERS = 0o077n;
export const WRITABLE_BY_OTHERS = 0o022n;

/** Nobody else can read or change it. Windows has no such owners, and its profile folders are private. */
export function isOwnAndPrivate(status: BigIntStats): boolean {
  return isOwnWithout(OPEN_TO_OTHERS, status);
}

/** Nobody else can change it, nor what lies in it when it is a folder. */
export function isOwn(status: BigIntStats): boolean {
  return isOwnWithout(WRITABLE_BY_OTHERS, status);
}

/** False also for a link to one. */
export async function isOwnFolder(path: string): Promise<boolean> {
  const status = await lstat(path, { bigint: true });
  return status.isDirectory() && isOwn(status);
}

function isOwnWithout(rights: bigint, { uid, mode }: BigIntStats): boolean {
  return process.getuid === undefined || (uid === BigInt(process.getuid()) && (mode & rights) === 0n);
}
