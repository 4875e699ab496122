import { once } from 'node:events';
import { lstat, mkdtemp, open, realpath, rm, rmdir } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join } from 'node:path';
import { backup, type DatabaseSync } from 'node:sqlite';
import { Worker } from 'node:worker_threads';
import { publishFile } from '../../machine/publish-file.ts';
import { errorCode } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Inspection } from './finish-copy.ts';
import { openRestingShowFile } from './show-file.ts';

/** The temporary folder of a snapshot could not be removed. */
export class SnapshotCleanupError extends Error {
  /** The snapshot itself is complete and in its place. */
  readonly published: boolean;
  readonly retryCleanup: () => Promise<void>;

  constructor(published: boolean, retryCleanup: () => Promise<void>, cause: unknown) {
    super(published ? 'Snapshot saved, but temporary cleanup needs attention.' : 'Snapshot cleanup needs attention.', {
      cause,
    });
    this.published = published;
    this.retryCleanup = retryCleanup;
  }
}

/** In more than one step the copy would begin anew whenever another connection has saved something. */
const ALL_PAGES = 2 ** 31 - 1;

/**
 * Copies the show of an open connection into one new file that needs no other beside it. The copy gets its name only
 * when the inspection accepts it; without one it is kept as it comes. Nobody may write through `source` meanwhile.
 */
export async function createShowSnapshot(
  source: DatabaseSync,
  destination: string,
  inspection: Inspection | null = 'show',
): Promise<void> {
  const target = await newFile(destination);
  const folder = await workingFolder(dirname(target));
  let published = false;
  try {
    await backup(source, folder.copy, { rate: ALL_PAGES });
    if (inspection !== null) await finishCopy(folder.copy, inspection);
    await flush(folder.copy);
    await assertAbsent(companions(target));
    await publishFile(folder.copy, target);
    published = true;
  } finally {
    await folder.remove().catch((cause: unknown) => {
      throw new SnapshotCleanupError(published, folder.remove, cause);
    });
  }
}

/** On a thread of its own: a large show takes a while, in which the current one goes on. */
async function finishCopy(copy: string, inspection: Inspection): Promise<void> {
  const worker = new Worker(new URL('./finish-copy-worker.ts', import.meta.url), { workerData: [copy, inspection] });
  const [refusal]: readonly unknown[] = await once(worker, 'message');
  if (typeof refusal === 'string') throw new Refusal(refusal);
}

/** Copies a backup file into a new one; `validateSource` sees the backup before anything else reads it. */
export async function restoreShowSnapshotToNewFile(
  snapshot: string,
  destination: string,
  validateSource: ((db: DatabaseSync) => void) | null,
): Promise<void> {
  await assertStandaloneShowFile(snapshot);
  using db = openRestingShowFile(snapshot);
  validateSource?.(db);
  await createShowSnapshot(db, destination);
}

export async function assertStandaloneShowFile(path: string): Promise<void> {
  if (!isAbsolute(path)) throw new Refusal('Choose an absolute backup filename.');
  if (!(await lstat(path)).isFile()) throw new Refusal('Backup must be a regular file.');
  await assertAbsent(companions(path));
}

async function newFile(destination: string): Promise<string> {
  const name = /[^/\\]*$/.exec(destination)?.[0] ?? '';
  if (!isAbsolute(destination) || ['', '.', '..'].includes(name)) {
    throw new Refusal('Choose an absolute backup filename.');
  }
  const target = join(await realpath(dirname(destination)), basename(destination));
  await assertAbsent([target, ...companions(target)]);
  return target;
}

async function flush(path: string): Promise<void> {
  await using file = await open(path, 'r+');
  await file.sync();
}

interface WorkingFolder {
  readonly copy: string;
  readonly remove: () => Promise<void>;
}

/** Beside the target, so that the finished copy only needs a second name. */
async function workingFolder(parent: string): Promise<WorkingFolder> {
  const path = await mkdtemp(join(parent, '.qmr-snapshot-'));
  const made = await lstat(path, { bigint: true });
  const copy = join(path, 'show.sqlite');
  return {
    copy,
    async remove() {
      const found = await lstatOrNull(path);
      if (found === null) return;
      const isOurs = found.isDirectory() && found.dev === made.dev && found.ino === made.ino;
      if (!isOurs || dirname(await realpath(path)) !== parent) {
        throw new Error('Snapshot temporary directory changed; cleanup needs attention.');
      }
      for (const file of [copy, ...companions(copy)]) await rm(file, { force: true });
      await rmdir(path);
    },
  };
}

/** The files that SQLite keeps beside a database while it is in use. */
function companions(path: string): readonly string[] {
  return [`${path}-wal`, `${path}-shm`, `${path}-journal`];
}

async function assertAbsent(paths: readonly string[]): Promise<void> {
  for (const path of paths) {
    if ((await lstatOrNull(path)) !== null) throw new Refusal('Destination or SQLite sidecar already exists.');
  }
}

async function lstatOrNull(path: string) {
  try {
    return await lstat(path, { bigint: true });
  } catch (failure) {
    if (errorCode(failure) === 'ENOENT') return null;
    throw failure;
  }
}
