import { lstat } from 'node:fs/promises';
import { isAbsolute } from 'node:path';
import { backup, type DatabaseSync } from 'node:sqlite';
import { createNewFile, placeOfNewFile, type UnfinishedFile } from '../../machine/create-new-file.ts';
import { lstatOrNull } from '../../machine/file-identity.ts';
import { runInThread } from '../../machine/run-in-thread.ts';
import { isSystemTrouble, reasonOf } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Inspection } from './finish-copy.ts';

/** In more than one step the copy would begin anew whenever another connection has saved something. */
const ALL_PAGES = 2 ** 31 - 1;

const UNFINISHED: UnfinishedFile = {
  folder: '.qmr-snapshot-',
  name: 'show.sqlite',
  companions: companions('show.sqlite'),
};

/**
 * Copies the show of an open connection into one new file that needs no other beside it. The copy gets its name only
 * when the inspection accepts it; without one it is kept as it comes. The caller may not write through `source` meanwhile.
 */
export async function createShowSnapshot(
  source: DatabaseSync,
  destination: string,
  inspection: Inspection | null = 'show',
): Promise<void> {
  const target = await newFile(destination);
  await createNewFile(target, UNFINISHED, async (copy) => {
    await backup(source, copy, { rate: ALL_PAGES });
    if (inspection !== null) await finishCopy(copy, inspection);
    await assertAbsent(companions(target));
  });
}

/** On a thread of its own: a large show takes a while, in which the current one goes on. */
async function finishCopy(copy: string, inspection: Inspection): Promise<void> {
  try {
    await runInThread(new URL('./finish-copy-worker.ts', import.meta.url), [copy, inspection]);
  } catch (failure) {
    // Then nobody knows yet whether the copy is a backup.
    if (isSystemTrouble(failure)) throw failure;
    throw new Refusal(reasonOf(failure), { cause: failure });
  }
}

export async function assertStandaloneShowFile(path: string): Promise<void> {
  if (!isAbsolute(path)) throw new Refusal('Choose an absolute backup filename.');
  if (!(await lstat(path)).isFile()) throw new Refusal('Backup must be a regular file.');
  await assertAbsent(companions(path));
}

async function newFile(destination: string): Promise<string> {
  const target = await placeOfNewFile(destination);
  if (target === null) throw new Refusal('Choose an absolute backup filename.');
  await assertAbsent([target, ...companions(target)]);
  return target;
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
