import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { largeShow } from '../../../test/fixtures/large-show.ts';
import type { Report } from '../../../tools/bench.ts';
import { applyCommand } from '../../domain/show/apply-command.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import type { ShowState } from '../../domain/show/state.ts';
import { migrateShowSchema } from './migration.ts';
import { openShowFile } from './show-file.ts';
import { Store } from './store.ts';

/** One command after the other, saved by the store and beside it by writing the whole show as text. */
export default function (report: Report): void {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'store-bench-'));
  const filename = join(folder.path, 'show.sqlite');
  let state = largeShow();
  const db = openShowFile(filename, { readOnly: false });
  migrateShowSchema(db);
  const store = new Store(db);
  const wholeWrite = openWholeWrite(join(folder.path, 'whole.sqlite'));
  store.save(state);
  emptyLog(db);
  wholeWrite.save(state);

  const saves: Save[] = [];
  const wholeWrites: number[] = [];
  for (const command of commandsFor(state)) {
    state = apply(state, command);
    const milliseconds = timed(() => store.save(state));
    saves.push({ command: command.type, milliseconds, logged: emptyLog(db) });
    // Each takes about a second.
    if (command.type === 'stage') wholeWrites.push(timed(() => wholeWrite.save(state)));
  }
  if (process.env.BENCH_DETAILS) console.table(saves);
  const beside = `stringify and write: ${medianOf(wholeWrites).toFixed(0)} ms`;
  report('a command is saved, 50,000 songs', medianOf(saves.map(({ milliseconds }) => milliseconds)), 'ms', beside);
  report('the slowest of these', Math.max(...saves.map(({ milliseconds }) => milliseconds)), 'ms', null);
  report('most that one adds to the log', Math.max(...saves.map(({ logged }) => logged)) * 4, 'KB', null);
  store.close();
  wholeWrite.close();
}

interface Save {
  readonly command: string;
  readonly milliseconds: number;
  readonly logged: number;
}

function commandsFor({ singers, versions, requests }: ShowState): readonly ShowCommand[] {
  const idAt = (list: readonly { readonly id: string }[], index: number) => list[index]?.id ?? '';
  const night = Array.from({ length: 10 }, (_, index): readonly ShowCommand[] => [
    { type: 'addSinger', singer: { id: `new singer ${index}`, name: `New Singer ${index}` } },
    {
      type: 'request',
      requestId: `new ${index}`,
      singerId: `new singer ${index}`,
      versionId: idAt(versions, index * 91 + 1),
    },
    { type: 'renameSinger', singerId: idAt(singers, index * 40), name: 'A singer with a much longer name than before' },
    {
      type: 'editVersion',
      id: idAt(versions, index * 4000 + 1),
      title: 'A much longer title than before',
      artist: 'Ida',
    },
    { type: 'moveRequest', requestId: idAt(requests, 4990 - index), beforeRequestId: idAt(requests, 4000 + index) },
    { type: 'stage' },
    { type: 'start', generationId: `generation ${index}` },
    { type: 'applause' },
    { type: 'skip', generationId: `generation ${index}`, confirmed: true },
  ]);
  return night.flat();
}

function apply(state: ShowState, command: ShowCommand): ShowState {
  const { showId, hostEpoch, revision, receipts } = state;
  const commandId = `bench ${receipts.length}`;
  const actor = { role: 'host', id: 'host' } as const;
  const result = applyCommand(state, { commandId, showId, hostEpoch, expectedRevision: revision, actor, command });
  if (!result.outcome.ok) throw new Error(`${command.type}: ${result.outcome.message}`);
  return result.state;
}

function openWholeWrite(filename: string) {
  const db = openShowFile(filename, { readOnly: false });
  db.exec('PRAGMA journal_mode = WAL; CREATE TABLE show_state (id INTEGER PRIMARY KEY, value TEXT NOT NULL)');
  const write = db.prepare('INSERT OR REPLACE INTO show_state VALUES (1, ?)');
  return { save: (state: ShowState) => write.run(JSON.stringify(state)), close: () => db.close() };
}

/** Gives the pages that were in the log. */
function emptyLog(db: DatabaseSync): number {
  return Number(db.prepare('PRAGMA wal_checkpoint').get()?.log);
}

function timed(action: () => void): number {
  const start = performance.now();
  action();
  return performance.now() - start;
}

function medianOf(values: readonly number[]): number {
  return values.toSorted((left, right) => left - right)[Math.floor(values.length / 2)] ?? 0;
}
