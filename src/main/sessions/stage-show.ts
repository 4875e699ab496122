import { lstat, open } from 'node:fs/promises';
import { backup, type DatabaseSync } from 'node:sqlite';
import { createOwnerOnly } from '../../machine/create-owner-only.ts';
import { lstatOrNull } from '../../machine/file-identity.ts';
import { Refusal } from '../../shared/refusal.ts';
import { fingerprintMedia } from '../media/fingerprint-media.ts';
import { refuseDamage } from '../store/damage-check.ts';
import { migrateShowSchema } from '../store/migration.ts';
import { dropPlaylistActivityTrigger } from '../store/playlist-activity.ts';
import { SHOW_SCHEMA_VERSION } from '../store/schema.ts';
import { schemaVersion } from '../store/schema-check.ts';
import { openRestingShowFile, openShowFile } from '../store/show-file.ts';
import { inspectShowSnapshot, type ShowSnapshotSummary } from '../store/show-inspection.ts';
import { ALL_PAGES, assertStandaloneShowFile } from '../store/show-snapshot.ts';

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
  await copy(chosen, staged);
  // What is checked is the copy, which nobody else can change.
  const summary = bringUpToDate(staged);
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

async function copy(chosen: string, staged: string): Promise<void> {
  using source = openRestingShowFile(chosen);
  await backup(source, staged, { rate: ALL_PAGES });
}

function bringUpToDate(staged: string): ShowSnapshotSummary {
  using db = openShowFile(staged, { readOnly: false });
  dropPlaylistActivityTrigger(db);
  refuseForeignDefinitions(db);
  const summary = inspectShowSnapshot(db);
  if (schemaVersion(db) === SHOW_SCHEMA_VERSION) {
    refuseDamage(db);
    return summary;
  }
  migrateShowSchema(db);
  refuseDamage(db);
  return inspectShowSnapshot(db);
}

/** Whatever a file defines beyond the tables of a show would act in the host's show from then on. */
function refuseForeignDefinitions(db: DatabaseSync): void {
  const others = db
    .prepare(
      `SELECT 1 FROM pragma_table_list WHERE schema = 'main' AND type <> 'table'
        UNION ALL SELECT 1 FROM sqlite_schema WHERE type = 'trigger' LIMIT 1`,
    )
    .get();
  if (others !== undefined) {
    throw new Refusal('The backup has definitions that are not part of the Melvane schema.');
  }
}
