import { lstat, open } from 'node:fs/promises';
import type { DatabaseSync } from 'node:sqlite';
import { DEFAULT_SETTINGS } from '../../domain/settings/default-settings.ts';
import type { ShowState } from '../../domain/show/state.ts';
import { createOwnerOnly } from '../../machine/create-owner-only.ts';
import { lstatOrNull } from '../../machine/file-identity.ts';
import { Refusal } from '../../shared/refusal.ts';
import { shortString } from '../../shared/short-string.ts';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
import { applyCommands, type GivenCommand, HOST } from '../show/apply-commands.ts';
import { refuseOtherTypes } from '../store/damage-check.ts';
import { migrateReservedShowSchema } from '../store/migration.ts';
import { columnsOf, createShowTables, SHOW_TABLES, type TableDefinition } from '../store/schema.ts';
import { inspectShowTables, readShow, validateExisting } from '../store/schema-check.ts';
import { attachRestingShowFile, openRestingShowFile, openShowFile } from '../store/show-file.ts';
import { inspectShow, refuseUnsoundFile, type ShowSnapshotSummary } from '../store/show-inspection.ts';
import { assertStandaloneShowFile } from '../store/show-snapshot.ts';
import { storedShow } from '../store/stored-show.ts';

export interface ShowFiles {
  /** Only read. */
  readonly chosen: string;
  /** The show that is open. */
  readonly current: string;
  /** A name in a private folder, still free. */
  readonly staged: string;
}

export interface StagedShow {
  readonly summary: ShowSnapshotSummary;
  /** Of the staged file. */
  readonly fingerprint: string;
}

/** Makes a private copy of a session that can take the place of the current show, or refuses the chosen file. */
export async function stageShow({ chosen, current, staged }: ShowFiles): Promise<StagedShow> {
  await refuseOpenShow(chosen, current);
  await refuseOtherFiles(chosen);
  createOwnerOnly(staged);
  const summary = takeRows(chosen, staged);
  await assertStandaloneShowFile(staged);
  const { fingerprint } = await fingerprintMedia(staged, null);
  return { summary, fingerprint };
}

/** By its name: whoever opened and closed the file would drop the locks that this process holds on it. */
async function refuseOpenShow(chosen: string, current: string): Promise<void> {
  await assertStandaloneShowFile(chosen);
  const [one, other] = [await lstat(chosen, { bigint: true }), await lstatOrNull(current)];
  if (one.dev === other?.dev && one.ino === other.ino) {
    throw new Refusal('Choose a backup instead of the open show database.');
  }
}

const HEADER = Buffer.from('SQLite format 3\0');

async function refuseOtherFiles(path: string): Promise<void> {
  await using file = await open(path);
  const { buffer, bytesRead } = await file.read(Buffer.alloc(20), 0, 20, 0);
  // The last two are the versions for writing and reading: 2 needs a log beside the file.
  const isStandalone =
    bytesRead === 20 && buffer.subarray(0, 16).equals(HEADER) && buffer[18] === 1 && buffer[19] === 1;
  if (!isStandalone) throw new Refusal('Choose a standalone SQLite backup.');
}

/**
 * Whatever a file defines would act in the host's show from then on: conditions, references, indexes. So only its rows
 * come over, into tables of our own.
 */
function takeRows(chosen: string, staged: string): ShowSnapshotSummary {
  const version = inspectForeignFile(chosen);
  using db = openShowFile(staged, { readOnly: false });
  attachRestingShowFile(db, chosen, 'theirs');
  // A new file that fails is thrown away: nothing has to be taken back in it after a power cut.
  db.exec('PRAGMA main.journal_mode = MEMORY');
  return storedShow(db).transaction(() => {
    createShowTables(
      db,
      SHOW_TABLES.map(({ name }) => name),
    );
    for (const table of SHOW_TABLES) copyRows(db, table);
    // What is checked is our copy, which nobody else can change.
    const summary = inspectShow(db, version);
    refuseEndlessShow(readShow(db));
    db.exec(`PRAGMA user_version = ${version}`);
    migrateReservedShowSchema(db, version);
    validateExisting(db, true);
    refuseOtherTypes(db);
    return summary;
  });
}

/** No show gets as far. Near the last whole number the next one is the same, and who looks for a free round never ends. */
const MOST_COUNTED = 2 ** 50;
/** No name or title is as long: with one of millions of letters no window could be drawn. */
const MOST_LETTERS = 100_000;

function refuseEndlessShow(show: ShowState | null): void {
  if (show === null || !hasBearableValues(show) || !canSongEnd(show)) {
    throw new Refusal('Backup show state is incomplete or incompatible.');
  }
}

function hasBearableValues({ showId, singers, versions, requests, points, ...show }: ShowState): boolean {
  const counts = [
    show.revision,
    show.nextOrder,
    show.currentRound,
    ...requests.flatMap(({ round, order }) => [round ?? 0, order ?? 0]),
    ...(points?.accounts ?? []).map((account) => account.points),
  ];
  const texts = [...singers.map(({ name }) => name), ...versions.flatMap(({ title, artist }) => [title, artist])];
  // Commands, points and history take no longer ones: no song would start or end.
  const ids = [showId, ...[singers, versions, requests].flatMap((list) => list.map(({ id }) => id))];
  return (
    counts.every((count) => count <= MOST_COUNTED) &&
    texts.every(({ length }) => length <= MOST_LETTERS) &&
    ids.every(shortString)
  );
}

/** By the host's hand, and by itself. Its points may say that it is over: then it could do neither, also after a restart. */
function canSongEnd(show: ShowState): boolean {
  if (show.playback === null) return true;
  const { generationId } = show.playback;
  const ends: readonly GivenCommand[] = [
    { actor: HOST, command: { type: 'stop' } },
    { actor: { role: 'engine', id: 'engine' }, command: { type: 'complete', generationId } },
  ];
  const ports = { settings: DEFAULT_SETTINGS, nowMs: 0, history: null, localRecordingFor: null, isLost: null };
  return ends.every((end) => applyCommands(show, [end], ports).outcome.ok);
}

function copyRows(db: DatabaseSync, table: TableDefinition): void {
  const theirs = db.prepare("SELECT name FROM pragma_table_info(?, 'theirs')").all(table.name);
  if (theirs.length === 0) return;
  const columns = columnsOf(table)
    .map(({ name }) => name)
    .filter((column) => theirs.some(({ name }) => name === column))
    .join(', ');
  // An index of theirs would bring them in another order than that in which they were written.
  db.exec(`INSERT INTO main.${table.name} (${columns}) SELECT ${columns} FROM theirs.${table.name} NOT INDEXED`);
}

/**
 * Gives the schema version. Nothing that the file defines is computed: it could take for ever, and a thread that is busy
 * in SQLite can't be ended.
 */
function inspectForeignFile(chosen: string): number {
  using db = openRestingShowFile(chosen);
  refuseOtherDefinitions(db);
  const version = inspectShowTables(db);
  refuseEndlessRows(db);
  db.exec('PRAGMA ignore_check_constraints = ON');
  if (!hasExpressions(db)) refuseUnsoundFile(db);
  return version;
}

/** A page that stands in many places brings its rows as often: a small file would fill the disk. */
function refuseEndlessRows(db: DatabaseSync): void {
  const repeated = db.prepare('SELECT 1 FROM dbstat LIMIT 1 OFFSET (SELECT page_count FROM pragma_page_count)');
  if (repeated.get() !== undefined) throw new Refusal('Backup integrity check failed.');
}

/** In columns or indexes, where the check of a file would compute them for each row. */
function hasExpressions(db: DatabaseSync): boolean {
  const expressions = db.prepare(
    `SELECT 1 FROM pragma_table_list AS list, pragma_table_xinfo(list.name) WHERE hidden = 2
      UNION ALL SELECT 1 FROM pragma_table_list AS list, pragma_index_list(list.name) AS found,
        pragma_index_xinfo(found.name) WHERE partial = 1 OR cid = -2`,
  );
  return expressions.get() !== undefined;
}

/** By their text: to name their kinds, SQLite works out every view, which could take for ever, too. */
function refuseOtherDefinitions(db: DatabaseSync): void {
  const others = db.prepare(
    `SELECT 1 FROM sqlite_schema
      WHERE NOT (sql GLOB 'CREATE TABLE *' OR sql GLOB 'CREATE INDEX *' OR sql GLOB 'CREATE UNIQUE INDEX *'
        OR (sql GLOB 'CREATE TRIGGER *' AND name = 'remember_playlist_addition'))`,
  );
  if (others.get() !== undefined) {
    throw new Refusal('The backup has definitions that are not part of the Melvane schema.');
  }
}
