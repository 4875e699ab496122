import type { DatabaseSync } from 'node:sqlite';
import { type ShowState, SINGER_ON_HOLD } from '../../domain/show/state.ts';
import { validState } from '../../domain/show/valid-state.ts';
import { Refusal } from '../../shared/refusal.ts';
import { inspectShowSchema, readShow } from './schema-check.ts';

export interface ShowSnapshotSummary {
  readonly revision: number;
  readonly singers: number;
  readonly songs: number;
  readonly requests: number;
}

/** Refuses a show that could not be opened again, or that breaks a rule of its schema version. */
export function inspectShowSnapshot(db: DatabaseSync): ShowSnapshotSummary {
  return inspectShow(db, inspectShowFile(db));
}

/** The part of the check that asks whether the show keeps the rules of a schema version. */
export function inspectShow(db: DatabaseSync, version: number): ShowSnapshotSummary {
  const show = readShow(db);
  if (!validState(show, version >= 5) || !isOfVersion(show, version)) {
    throw new Refusal('Backup show state is incomplete or incompatible.');
  }
  return {
    revision: show.revision,
    singers: show.singers.length,
    songs: show.versions.length,
    requests: show.requests.length,
  };
}

/** The part of the check that asks whether the file is sound, whatever show it holds. Gives the schema version. */
export function inspectShowFile(db: DatabaseSync): number {
  refuseUnsoundFile(db);
  return inspectShowSchema(db);
}

export function refuseUnsoundFile(db: DatabaseSync): void {
  const [first, ...others] = db.prepare('PRAGMA integrity_check').all();
  if (first?.integrity_check !== 'ok' || others.length > 0) throw new Refusal('Backup integrity check failed.');
}

function isOfVersion(show: ShowState, version: number): boolean {
  const { singers, versions, requests, points } = show;
  return (
    (version >= 6 || versions.every(({ source }) => source?.provider !== 'partytyme')) &&
    (version >= 7 ||
      (points === undefined &&
        versions.every(({ isDuet }) => isDuet === undefined) &&
        requests.every(({ coSingerId }) => coSingerId === undefined))) &&
    (version >= 8 || singers.every(({ unavailableUntilMs }) => unavailableUntilMs !== SINGER_ON_HOLD))
  );
}
