/*
 * Checks that a backup may hold certain features of a show only from a given schema version on.
 * Each case stores one show and sets the version first one too low, then right, so nothing but the
 * number decides.
 */
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { addSinger, addSong, drivenShow, request } from '../../../test/fixtures/driven-show.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import { type ShowState, SINGER_ON_HOLD } from '../../domain/show/state.ts';
import { migrateShowSchema } from './migration.ts';
import { inspectShowSnapshot } from './show-inspection.ts';

function showWith(...commands: readonly ShowCommand[]): ShowState {
  const show = drivenShow();
  show.play(addSinger('ann'), addSinger('bob'), ...commands);
  // Points are refused below version 7 and would spoil the case that must pass at 6.
  const { points, ...state } = show.state;
  return state;
}

/**
 * Carries two marks of a duet, the version's and the request's. Two cases each remove one, so that
 * the other alone must cause the refusal.
 */
const duet = showWith(addSong('v', { isDuet: true }), request('r', 'ann', 'v', 'bob'));

test.each<[string, number, ShowState]>([
  [
    'Party Tyme songs',
    6,
    showWith(addSong('v', { source: { provider: 'partytyme', catalog: 'consumer', videoId: '1' } })),
  ],
  ['duets', 7, { ...duet, requests: [] }],
  ['co-singers', 7, { ...duet, versions: duet.versions.map(({ isDuet, ...version }) => version) }],
  [
    'points',
    7,
    { ...showWith(), points: { version: 1, showId: 'show', accounts: [], performances: [], receipts: [] } },
  ],
  ['singers on hold', 8, { ...showWith(), singers: [{ id: 'ann', name: 'Ann', unavailableUntilMs: SINGER_ON_HOLD }] }],
])('a backup holds %s only from schema version %i on', (_, version, show) => {
  const db = new DatabaseSync(':memory:');
  migrateShowSchema(db);
  db.prepare('INSERT INTO show_state (id, value) VALUES (1, ?)').run(JSON.stringify(show));
  // The tables stay those of the current schema, which the check allows at a lower version.
  db.exec(`PRAGMA user_version = ${version - 1}`);
  expect(() => inspectShowSnapshot(db)).toThrow('Backup show state is incomplete or incompatible.');
  db.exec(`PRAGMA user_version = ${version}`);
  expect(inspectShowSnapshot(db).songs).toBe(show.versions.length);
});
