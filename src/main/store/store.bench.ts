/*
 * Measures what saving costs in a large show: single commands, a long night, and the removal of a
 * whole library. Each benchmark works in a temporary folder of its own, lets the domain apply a
 * command and hands the resulting state to the store. Only the store's part is timed, and the
 * results are set beside writing the show as text or beside the first saves of the night.
 */
import { createHash } from 'node:crypto';
import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { largeShow } from '../../../test/fixtures/large-show.ts';
import { median } from '../../../test/fixtures/median.ts';
import type { Report } from '../../../tools/bench.ts';
import { applyCommand } from '../../domain/show/apply-command.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import type { ShowState } from '../../domain/show/state.ts';
import { migrateShowSchema } from './migration.ts';
import { openShowFile } from './show-file.ts';
import { Store } from './store.ts';

export default function (report: Report): void {
  benchCommands(report);
  benchNight(report);
  benchRemoval(report);
}

/** One command after the other, saved by the store and beside it by writing the whole show as text. */
function benchCommands(report: Report): void {
  // Goes with its folder when the function ends, which is after both databases were closed below.
  using folder = mkdtempDisposableSync(join(tmpdir(), 'store-bench-'));
  const filename = join(folder.path, 'show.sqlite');
  let state = largeShow();
  const db = openShowFile(filename, { readOnly: false });
  migrateShowSchema(db);
  const store = new Store(db);
  const wholeWrite = openWholeWrite(join(folder.path, 'whole.sqlite'));
  store.save(state);
  // The first save writes the whole show. Its pages must leave the log here, or they would be
  // counted for the first command.
  emptyLog(db);
  wholeWrite.save(state);

  const saves: Save[] = [];
  const wholeWrites: number[] = [];
  for (const command of commandsFor(state)) {
    state = apply(state, command);
    const milliseconds = timed(() => store.save(state));
    // The log is emptied after the clock has stopped, so its cost isn't part of the save and the
    // next count starts from nothing.
    saves.push({ command: command.type, milliseconds, logged: emptyLog(db) });
    // Each takes about a second.
    if (command.type === 'stage') wholeWrites.push(timed(() => wholeWrite.save(state)));
  }
  if (process.env.BENCH_DETAILS) console.table(saves);
  const beside = `stringify and write: ${median(wholeWrites).toFixed(0)} ms`;
  report('a command is saved, 50,000 songs', median(saves.map(({ milliseconds }) => milliseconds)), 'ms', beside);
  report('the slowest of these', Math.max(...saves.map(({ milliseconds }) => milliseconds)), 'ms', null);
  // Pages become kilobytes by SQLite's default page size of 4096 bytes: 25 pages are 100 KB.
  report('most that one adds to the log', Math.max(...saves.map(({ logged }) => logged)) * 4, 'KB', null);
  store.close();
  wholeWrite.close();
}

/**
 * Must stay at 100 or more, or the first and the last fifty songs would overlap.
 */
const SONGS_OF_A_NIGHT = 200;

/** Each song with what the host does for it: the saves of the last fifty are held against those of the first. */
function benchNight(report: Report): void {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'store-bench-'));
  const store = new Store(join(folder.path, 'show.sqlite'));
  let state = largeShow();
  store.save(state);
  const songs: (readonly Cost[])[] = [];
  for (let song = 0; song < SONGS_OF_A_NIGHT; song += 1) {
    const commands = songOfTheNight(state, song);
    songs.push(
      commands.map((command) => {
        // The commands of a song build on each other, so the state moves on inside the map;
        // applying happens before the measuring starts.
        state = apply(state, command);
        return costOf(() => store.save(state));
      }),
    );
  }
  store.close();
  for (const [name, kind] of [
    ['processor time of the main loop', 'processor'],
    ['time', 'clock'],
  ] as const) {
    // Flattens songs into saves: fifty songs with six commands each give 300 values. A negative
    // start counts from the end, so -50 begins at song 150.
    const times = (from: number, to: number) =>
      songs.slice(from, to).flatMap((costs) => costs.map((cost) => cost[kind]));
    const [first, last, all] = [median(times(0, 50)), median(times(-50, SONGS_OF_A_NIGHT)), times(0, SONGS_OF_A_NIGHT)];
    const beside = `${first.toFixed(1)} and ${last.toFixed(1)} ms, the slowest save of all ${Math.max(...all).toFixed(0)} ms`;
    // A ratio, so 1 means that saves don't slow down over the night: 2.0 ms at first and 2.4 ms at
    // last give 1.2.
    report(`${name} of a save after ${SONGS_OF_A_NIGHT} songs, against the first ones`, last / first, 'x', beside);
  }
}

function songOfTheNight({ requests, versions, singers }: ShowState, song: number): readonly ShowCommand[] {
  const generationId = crypto.randomUUID();
  const requestId = crypto.randomUUID();
  // Read before any of the six commands is applied, so it is the first accepted request as the
  // song begins.
  const waiting = requests.find(({ status }) => status === 'accepted');
  return [
    { type: 'stage' },
    { type: 'start', generationId },
    { type: 'applause' },
    { type: 'skip', generationId, confirmed: true },
    { type: 'request', requestId, singerId: waiting?.singerId ?? null, versionId: versions[song * 91 + 1]?.id ?? '' },
    { type: 'renameSinger', singerId: singers[song]?.id ?? '', name: `Singer of song ${song}` },
  ];
}

/** In milliseconds. */
interface Cost {
  readonly processor: number;
  readonly clock: number;
}

/**
 * Processor time is that of the calling thread and leaves out waiting for the disk, which the
 * clock includes. Node gives it in microseconds, hence the division.
 */
function costOf(action: () => void): Cost {
  const before = process.threadCpuUsage();
  const clock = timed(action);
  const { user, system } = process.threadCpuUsage(before);
  return { processor: (user + system) / 1000, clock };
}

/** All songs of a large library leave it at once, beside writing their show as text. */
function benchRemoval(report: Report): void {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'store-bench-'));
  const store = new Store(join(folder.path, 'show.sqlite'));
  const show = largeShow();
  const state = { ...show, requests: [], versions: show.versions.map(({ source, ...version }) => version) };
  // Hashing the index gives each song a fingerprint of its own in the form of a real one, 64
  // hexadecimal digits.
  const songs = state.versions.map(({ id }, index) => ({
    id,
    path: `/home/host/Karaoke/${id}.mp4`,
    fingerprint: createHash('sha256').update(String(index)).digest('hex'),
  }));
  store.saveImportedMedia(state, songs, '/home/host/Karaoke');
  // Applied beforehand, so that the figure covers what the store does and not the domain's own
  // work.
  const next = apply(state, { type: 'removeLocalVersions', ids: songs.map(({ id }) => id) });
  const removal = costOf(() => store.removeLocalMedia(next, songs));
  const text = costOf(() => JSON.stringify(next));
  store.close();
  const beside = `stringify alone: ${text.processor.toFixed(0)} ms`;
  report('processor time of the main loop to remove 50,000 songs', removal.processor, 'ms', beside);
}

interface Save {
  readonly command: string;
  readonly milliseconds: number;
  /**
   * In pages; the report turns them into kilobytes.
   */
  readonly logged: number;
}

/**
 * Ten rounds of nine commands, 90 saves in all, made in advance from the first state. The indexes
 * lie far apart, so that edits touch different places of the text: the edited songs are 1, 4001,
 * 8001 up to 36,001.
 */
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

/**
 * Sends the state's own revision as the expected one, so no command is refused as outdated. A
 * refusal throws, since otherwise the benchmark would go on to time a save without the change it
 * is named after.
 */
function apply(state: ShowState, command: ShowCommand): ShowState {
  const { showId, hostEpoch, revision, receipts } = state;
  const commandId = `bench ${receipts.length}`;
  const actor = { role: 'host', id: 'host' } as const;
  const result = applyCommand(state, { commandId, showId, hostEpoch, expectedRevision: revision, actor, command });
  if (!result.outcome.ok) throw new Error(`${command.type}: ${result.outcome.message}`);
  return result.state;
}

/**
 * The plain way to compare with: one row that is replaced as a whole. Turning the show into text
 * happens inside save and so counts as part of its time.
 */
function openWholeWrite(filename: string) {
  const db = openShowFile(filename, { readOnly: false });
  db.exec('PRAGMA journal_mode = WAL; CREATE TABLE show_state (id INTEGER PRIMARY KEY, value TEXT NOT NULL)');
  const write = db.prepare('INSERT OR REPLACE INTO show_state (id, value) VALUES (1, ?)');
  return { save: (state: ShowState) => write.run(JSON.stringify(state)), close: () => db.close() };
}

/** Gives the pages that were in the log. */
function emptyLog(db: DatabaseSync): number {
  // The result counts the pages in the log including those just copied into the database. With no
  // other reader the next write starts the log from its beginning, so each count covers one save.
  return Number(db.prepare('PRAGMA wal_checkpoint').get()?.log);
}

/**
 * Only for synchronous work; a promise would be timed up to its return, not its end.
 */
function timed(action: () => void): number {
  const start = performance.now();
  action();
  return performance.now() - start;
}
