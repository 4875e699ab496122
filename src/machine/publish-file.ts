import { link, open, rm } from 'node:fs/promises';
import { errorCode } from '../shared/failure.ts';
import { rename } from './rename.ts';

/** What a link fails with where there are none: on exFAT, on some network drives, and under Windows there ("EISDIR"). */
const NO_LINKS = new Set(['EPERM', 'ENOTSUP', 'EOPNOTSUPP', 'ENOSYS', 'EISDIR']);

/**
 * Gives a finished file another name on the same drive, under which it appears whole. Fails with "EEXIST" when the name is
 * taken: nothing is ever replaced. Where the drive has links the first name stays, too, and is the caller's to remove.
 */
export async function publishFile(finished: string, name: string): Promise<void> {
  try {
    await link(finished, name);
  } catch (error) {
    if (!NO_LINKS.has(errorCode(error))) throw error;
    await claimName(name);
    try {
      await rename(finished, name);
    } catch (failure) {
      await rm(name, { force: true });
      throw failure;
    }
  }
}

/** An empty file of ours is the only one that may be replaced. */
async function claimName(name: string): Promise<void> {
  const claimed = await open(name, 'wx');
  await claimed.close();
}
