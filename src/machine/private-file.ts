import type { BigIntStats } from 'node:fs';

const OTHERS = 0o077n;

/** Nobody else can read or change it. Windows has no such owners, and its profile folders are private. */
export function isOwnAndPrivate({ uid, mode }: BigIntStats): boolean {
  return process.getuid === undefined || (uid === BigInt(process.getuid()) && (mode & OTHERS) === 0n);
}
