import { constants } from 'node:fs';
import { copyFile, link, open } from 'node:fs/promises';
import { errorCode } from '../shared/failure.ts';

/** What a link fails with where there are none: on exFAT, on some network drives, and under Windows there ("EISDIR"). */
const NO_LINKS = new Set(['EPERM', 'ENOTSUP', 'EOPNOTSUPP', 'ENOSYS', 'EISDIR']);

/**
 * Gives a finished file a further name, under which it appears whole. Fails with "EEXIST" when the name is taken: nothing
 * is ever replaced. Where the drive has no links the name gets a copy, whose permissions are those of the file.
 */
export async function publishFile(finished: string, name: string): Promise<void> {
  try {
    await link(finished, name);
  } catch (error) {
    if (!NO_LINKS.has(errorCode(error))) throw error;
    await copyFile(finished, name, constants.COPYFILE_EXCL);
    await using copy = await open(name, 'r+');
    await copy.sync();
  }
}
