import { lstatSync } from 'node:fs';
import { type FileHandle, lstat, open } from 'node:fs/promises';
import { identityOf, READ_WITHOUT_LINKS, sameIdentity } from '../../machine/file-identity.ts';
import { isThere } from '../../machine/is-there.ts';
import type { MediaIdentity } from './media-identity.ts';

export class VerifiedMediaFileError extends Error {
  override readonly name = 'VerifiedMediaFileError';

  constructor() {
    super('The song file changed or became unavailable after verification.');
  }
}

/** Fails when there is nothing; null when what is there is no regular file. */
export async function identityAt(path: string): Promise<MediaIdentity | null> {
  return identityOf(await lstat(path, { bigint: true }));
}

export async function identityOfOpen(file: FileHandle): Promise<MediaIdentity | null> {
  return identityOf(await file.stat({ bigint: true }));
}

export async function mediaIdentityMatches(path: string, expected: MediaIdentity): Promise<boolean> {
  try {
    return sameIdentity(await identityAt(path), expected);
  } catch {
    return false;
  }
}

/** The same question for a caller that may not wait between the answer and what it does then. */
export function cachedVideoIdentityMatches(path: string, expected: MediaIdentity): boolean {
  try {
    return isThere(path) === true && sameIdentity(identityOf(lstatSync(path, { bigint: true })), expected);
  } catch {
    return false;
  }
}

/** Opens a file for reading only while it is still the very file that was verified. The caller closes it. */
export async function openVerifiedMediaFile(path: string, expected: MediaIdentity): Promise<FileHandle> {
  if (!Number.isSafeInteger(expected.size) || expected.size < 1) throw new VerifiedMediaFileError();
  let file: FileHandle | null = null;
  try {
    if (!sameIdentity(await identityAt(path), expected)) throw new VerifiedMediaFileError();
    file = await open(path, READ_WITHOUT_LINKS);
    if (!sameIdentity(await identityOfOpen(file), expected) || !sameIdentity(await identityAt(path), expected)) {
      throw new VerifiedMediaFileError();
    }
    return file;
  } catch {
    await file?.close().catch(() => {});
    throw new VerifiedMediaFileError();
  }
}
