/*
 * Tries out the backups of a `Store` on real files in a temporary folder that is made anew for
 * each test. The tests cover a plain backup, saving during the copy, files and folders that get in
 * the way, and damaged shows. Several of them step in while a copy is running: they start the
 * backup without awaiting it, wait until its temporary folder holds a file, change something on
 * the disk and then look at the outcome.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempDisposableSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createInitialState } from '../../domain/show/initial-state.ts';
import type { ShowState } from '../../domain/show/state.ts';
import { CleanupNeeded } from '../../machine/create-new-file.ts';
import { openShowFile } from './show-file.ts';
import { inspectShowSnapshot } from './show-inspection.ts';
import { Store } from './store.ts';

const valid = createInitialState('show', 'epoch');
/** Opens, but breaks a rule: no request has this id. */
const broken: ShowState = { ...valid, stagedRequestId: 'nobody' };

let folder: ReturnType<typeof mkdtempDisposableSync>;
let live: string;
let copy: string;
/**
 * One test closes this store and puts another in its place; `afterEach` closes whichever is here
 * at the end.
 */
let store: Store;

beforeEach(() => {
  folder = mkdtempDisposableSync(join(tmpdir(), 'snapshot-'));
  live = join(folder.path, 'show.sqlite');
  copy = join(folder.path, 'copy.zsn');
  store = new Store(live);
  store.save(valid);
});
// The store is closed first, because Windows doesn't delete files that are still open.
afterEach(() => {
  store.close();
  folder.remove();
});

/**
 * Reads the folder anew at each call, so it can be used for polling as well as for the check at
 * the end.
 */
const leftovers = () => readdirSync(folder.path).filter((name) => name.startsWith('.qmr-snapshot-'));

test('a backup is one file that opens by itself', async () => {
  await store.backup(copy);
  expect(leftovers()).toEqual([]);
  using db = openShowFile(copy, { readOnly: true });
  // A copy left in WAL mode could need companion files beside it; `delete` shows that it stands
  // alone.
  expect(db.prepare('PRAGMA journal_mode').get()).toEqual({ journal_mode: 'delete' });
  expect(inspectShowSnapshot(db)).toMatchObject({ singers: 0, songs: 0, requests: 0 });
});

test('backups are made although the show is being saved nearly all the time', async () => {
  const { show } = store.openRemoteQueue(
    (queue) => queue,
    () => {},
    () => {},
  );
  let isDone = false;
  const names = ['a', 'b', 'c', 'd'];
  // The flag is also set when a backup fails. The loop below then ends, and awaiting `backups`
  // reports the error.
  const backups = Promise.all(names.map((name) => store.backup(join(folder.path, name)))).finally(() => {
    isDone = true;
  });
  // Nobody changes this number, so waiting on it just blocks the thread for 5 ms and keeps the
  // transaction open that long.
  const clock = new Int32Array(new SharedArrayBuffer(4));
  while (!isDone) {
    show.transaction(() => {
      show.write({ ...valid, revision: 1 });
      Atomics.wait(clock, 0, 0, 5);
    });
    // Without this turn of the event loop the backups could not go on between two transactions.
    await nextTurn();
  }
  await backups;
});

// The empty companion stands for the destination itself, the other for a journal that SQLite would
// take as belonging to it.
test.each(['', '-journal'])('nothing is overwritten: copy%s', async (companion) => {
  writeFileSync(copy + companion, 'mine');
  await expect(store.backup(copy)).rejects.toThrow('Destination or SQLite sidecar already exists.');
  await expect(store.backup('copy.zsn')).rejects.toThrow('Choose an absolute backup filename.');
  expect(leftovers()).toEqual([]);
});

/** The temporary folder, once the copy in it has begun. */
async function copying(): Promise<string> {
  // Until a temporary folder shows up, the path ends in `none`, which doesn't exist, and the loop
  // goes on.
  for (;;) {
    const temporary = join(folder.path, leftovers()[0] ?? 'none');
    if (existsSync(join(temporary, 'show.sqlite'))) return temporary;
    await nextTurn();
  }
}

test('a file that appears during the copy is left alone', async () => {
  // The expectation is attached at once, so the rejection has a handler while the test is still
  // waiting. `EEXIST` differs from the message for a file that was there from the start.
  const backup = expect(store.backup(copy)).rejects.toThrow('EEXIST');
  await copying();
  writeFileSync(copy, 'mine');
  await backup;
  expect(readFileSync(copy, 'utf8')).toBe('mine');
  expect(leftovers()).toEqual([]);
});

test('a temporary folder that was replaced is left alone, and removed when it is back', async () => {
  // Turns a failure into a value, so that it doesn't count as an unhandled rejection while the
  // folders are being exchanged.
  const backup = store.backup(copy).catch((error: unknown) => error);
  const temporary = await copying();
  const away = join(folder.path, 'away');
  // Afterwards another folder bears the expected name, and the cleanup has to notice that it isn't
  // its own.
  renameSync(temporary, away);
  mkdirSync(temporary);
  const failure = await backup;
  if (!(failure instanceof CleanupNeeded)) throw failure;
  // The test doesn't fix whether the copy was already in place at that moment, so it compares the
  // claim with the disk.
  expect(failure.published).toBe(existsSync(copy));
  await expect(failure.retryCleanup()).rejects.toThrow('The temporary folder is another one');
  rmSync(temporary, { recursive: true });
  renameSync(away, temporary);
  await failure.retryCleanup();
  expect(leftovers()).toEqual([]);
});

test('a damaged show is no backup, but a restore may replace it and keeps it as it is', async () => {
  store.save(broken);
  await expect(store.backup(copy)).rejects.toThrow('Backup show state is incomplete or incompatible.');
  expect(existsSync(copy)).toBe(false);
  await store.backupBeforeRestore(copy);
  using db = new DatabaseSync(copy);
  expect(db.prepare('SELECT value FROM show_state').get()?.value).toContain('"stagedRequestId":"nobody"');
  // Once the backup before a restore is made, the store takes no more changes, so the copy can't
  // fall behind the show.
  expect(() => store.save(valid)).toThrow('The show is restarting to restore a backup.');
  expect(store.load()).toEqual(broken);
});

test('a restore may also replace a show with pages that nobody can read', async () => {
  // So many singers make a text of well over 100 KB. The bytes overwritten below, 81920 to 86015,
  // therefore lie inside the file.
  store.save({ ...valid, singers: Array.from({ length: 5000 }, (_, index) => ({ id: `${index}`, name: 'Ann' })) });
  store.close();
  const bytes = readFileSync(live);
  bytes.fill(0xff, 20 * 4096, 21 * 4096);
  writeFileSync(live, bytes);
  store = new Store(new DatabaseSync(live));
  await expect(store.backup(copy)).rejects.toThrow();
  await store.backupBeforeRestore(copy);
  // The damaged stretch is found at the same place in the copy, so it was carried over and not
  // repaired or left out.
  expect(
    readFileSync(copy)
      .subarray(20 * 4096, 21 * 4096)
      .every((byte) => byte === 0xff),
  ).toBe(true);
});
