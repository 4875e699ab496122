import { type BigIntStats, constants } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { errorCode } from '../shared/failure.ts';

/**
 * What a file was at one moment. Equal identities mean an unchanged file, so the times keep all that the file system
 * tells: a copy with the same content, or the same file written again, is another one.
 */
export interface FileIdentity {
  readonly dev: bigint;
  readonly ino: bigint;
  readonly size: number;
  readonly mtimeNs: bigint;
  readonly ctimeNs: bigint;
}

/** Null for anything but a regular file; also for a link, when the status is that of the link itself. */
export function identityOf(status: BigIntStats): FileIdentity | null {
  if (!status.isFile()) return null;
  const { dev, ino, size, mtimeNs, ctimeNs } = status;
  return { dev, ino, size: Number(size), mtimeNs, ctimeNs };
}

export function sameIdentity(one: FileIdentity | null, other: FileIdentity | null): boolean {
  return (
    one !== null &&
    other !== null &&
    one.dev === other.dev &&
    one.ino === other.ino &&
    one.size === other.size &&
    one.mtimeNs === other.mtimeNs &&
    one.ctimeNs === other.ctimeNs
  );
}

/** Windows can't refuse links here: there the identities before and after the opening tell. */
export const READ_WITHOUT_LINKS = constants.O_RDONLY | (constants.O_NOFOLLOW ?? 0);

/** Null: nothing has this name. */
export async function lstatOrNull(path: string) {
  try {
    return await lstat(path, { bigint: true });
  } catch (failure) {
    if (errorCode(failure) === 'ENOENT') return null;
    throw failure;
  }
}
