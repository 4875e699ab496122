import { lstat, mkdtemp, realpath } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { lstatOrNull } from './file-identity.ts';

/** A new folder, for its owner only, that this process fills and removes. */
export interface OwnFolder {
  readonly path: string;
  /** False when it is gone. Fails when another one stands in its place, whose content isn't ours to remove. */
  isThere(): Promise<boolean>;
}

/** `parent` has no links on its way. Six letters and digits follow the beginning of the name. */
export async function makeOwnFolder(parent: string, beginning: string): Promise<OwnFolder> {
  const path = await mkdtemp(join(parent, beginning));
  const made = await lstat(path, { bigint: true });
  return {
    path,
    async isThere() {
      const found = await lstatOrNull(path);
      if (found === null) return false;
      const isOurs = found.isDirectory() && found.dev === made.dev && found.ino === made.ino;
      if (!isOurs || dirname(await realpath(path)) !== parent) throw new Error('The temporary folder is another one.');
      return true;
    },
  };
}
