import { rmSync } from 'node:fs';
import { lstat, mkdtemp, realpath } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { entriesOf } from './entries.ts';
import { lstatOrNull } from './file-identity.ts';

/** A new folder, for its owner only, that this process fills and removes. */
export interface OwnFolder {
  readonly path: string;
  /** False when it is gone. Fails when another one stands in its place, whose content isn't ours to remove. */
  isThere(): Promise<boolean>;
}

/** `parent` has no links on its way. Six letters and digits follow the beginning of the name. */
export async function makeOwnFolder(parent: string, beginning: string): Promise<OwnFolder> {
  return ownFolderAt(await mkdtemp(join(parent, beginning)));
}

/** One that this process has made, or an earlier one that has noted it. */
export async function ownFolderAt(path: string): Promise<OwnFolder> {
  const parent = dirname(path);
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

const HIDDEN = /^\.qmr-[a-z]+-[0-9A-Za-z]{6}$/;

/** Some process of ours works in a folder of this name, or was killed there: what lies in it is half made. */
export function isHiddenOwnFolder(name: string): boolean {
  return HIDDEN.test(name);
}

/** Removes what processes that were killed have left hidden in a folder. Nobody may be working there. */
export function removeLeftFolders(parent: string): void {
  for (const entry of entriesOf(parent)) {
    if (!entry.isDirectory() || !isHiddenOwnFolder(entry.name)) continue;
    try {
      rmSync(join(parent, entry.name), { recursive: true, force: true });
    } catch {
      // It only takes room, and the next start tries again.
    }
  }
}
