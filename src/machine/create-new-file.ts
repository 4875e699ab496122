import { open, realpath, rm, rmdir } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { makeOwnFolder } from './own-folder.ts';
import { publishFile } from './publish-file.ts';

/** The temporary folder of a new file could not be removed. */
export class CleanupNeeded extends Error {
  /** The file itself is complete and in its place. */
  readonly published: boolean;
  readonly retryCleanup: () => Promise<void>;

  constructor(published: boolean, retryCleanup: () => Promise<void>, cause: unknown) {
    super(
      published ? 'The file is saved, but its temporary folder is left.' : 'The temporary folder of a file is left.',
      { cause },
    );
    this.published = published;
    this.retryCleanup = retryCleanup;
  }
}

export interface UnfinishedFile {
  /** How the name of its folder begins. */
  readonly folder: string;
  readonly name: string;
  /** What its writer may put beside it. */
  readonly companions: readonly string[];
}

/** Where a new file will lie, without links on the way; null: this is no absolute file name. */
export async function placeOfNewFile(path: string): Promise<string | null> {
  const name = /[^/\\]*$/.exec(path)?.[0] ?? '';
  if (!isAbsolute(path) || ['', '.', '..'].includes(name)) return null;
  return join(await realpath(dirname(path)), basename(path));
}

/**
 * Writes a new file out of sight, in a folder beside its place, and gives it its name when it is whole. Fails with
 * "EEXIST" when the name is taken: nothing is ever replaced.
 */
export async function createNewFile(
  place: string,
  unfinished: UnfinishedFile,
  write: (path: string) => Promise<void>,
): Promise<void> {
  const folder = await workingFolder(dirname(place), unfinished);
  let published = false;
  try {
    await write(folder.file);
    await flush(folder.file);
    await publishFile(folder.file, place);
    published = true;
  } finally {
    await folder.remove().catch((cause: unknown) => {
      throw new CleanupNeeded(published, folder.remove, cause);
    });
  }
}

async function flush(path: string): Promise<void> {
  await using file = await open(path, 'r+');
  await file.sync();
}

async function workingFolder(parent: string, { folder, name, companions }: UnfinishedFile) {
  const { path, isThere } = await makeOwnFolder(parent, folder);
  return {
    file: join(path, name),
    async remove() {
      if (!(await isThere())) return;
      for (const file of [name, ...companions]) await rm(join(path, file), { force: true });
      await rmdir(path);
    },
  };
}
