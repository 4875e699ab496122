/*
 * Measures how long exports, sessions and set-up transfers hold the main loop, on a large show
 * with a long history. It fills a trial host once, then runs each kind of work several times and
 * reports the longest stretch. Some reports carry a second figure for comparison: the time the
 * same kind of data takes in one piece. The measurements depend on their order, because what is
 * read is the file written just before.
 */
import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { largeShow } from '../../../test/fixtures/large-show.ts';
import type { Report } from '../../../tools/bench.ts';
import { longestStretch, processorTime } from '../../../tools/processor-time.ts';
import { exports } from '../../bridges/exports.ts';
import { sessions } from '../../bridges/sessions.ts';
import { KJ_PICKS_ID } from '../../domain/library/collections.ts';
import { MAX_PLAYLIST_ENTRIES } from '../../domain/library/playlist-file.ts';
import { Collections } from '../store/collections.ts';
import { openShowFile } from '../store/show-file.ts';
import { exportsAnswers } from './export-channels.ts';
import { type HostTrial, hostTrial } from './exports.fixture.ts';
import { historyCsv } from './history-csv.ts';
import { sessionsAnswers } from './session-files.ts';

const PERFORMANCES = 10_000;
const ROUNDS = 3;

/** How long the main loop is held at a stretch, as its own processor time, while files are written and read. */
export default async function (report: Report): Promise<void> {
  using folder = mkdtempDisposableSync(join(tmpdir(), 'exports-bench-'));
  const host = hostTrial();
  try {
    host.channels.answer('host', exports, exportsAnswers(host.running, host.services));
    host.channels.answer('host', sessions, sessionsAnswers(host.services));
    fill(host);
    let files = 0;
    // The title tells reading from writing. Writing takes the next number and reading the last
    // one: after 3.json is exported, a preview opens 3.json. Load Session gets the ending .zsn in
    // addition.
    host.choose = (title) => {
      const isThere = /^(Preview|Load|Import)/.test(title);
      return join(folder.path, `${isThere ? files : ++files}.json${title === 'Load Session' ? '.zsn' : ''}`);
    };
    Object.assign(host.running.application, { facts: { systemLanguage: 'en' } });
    const { configurationTransfer } = host.services;
    // start gives no promise, so shutdown provides the one that longestStretch waits for.
    const carry = (direction: 'import' | 'export') => {
      configurationTransfer.start(direction);
      return configurationTransfer.shutdown();
    };
    const inOnePiece = (work: () => void) => `in one piece: ${processorTime(work).toFixed(1)} ms`;
    const { store, state } = host.running;
    // Spreading draws every piece of the table at once, without a pause for other work.
    const table = `the whole table ${inOnePiece(() => void [...historyCsv(store.collections.snapshot().history)])}`;
    const show = `the whole show as text ${inOnePiece(() => void JSON.stringify(state))}`;
    // Each reading stands right after the writing of its own kind. Moved elsewhere, it would open
    // a file of another kind and measure a refusal.
    for (const [name, beside, ask] of [
      ['the history is written', table, () => host.ask(exports.exportHistory, { query: 'e', singerId: '' })],
      ['a playlist is written', null, () => host.ask(exports.exportPlaylist, KJ_PICKS_ID)],
      ['a playlist is read and matched', null, () => host.ask(exports.previewPlaylist)],
      ['a session is saved', show, () => host.ask(sessions.backupShow)],
      ['a session is checked', show, () => host.ask(sessions.restoreShow)],
      ['a set-up is written', show, () => carry('export')],
      ['a set-up is checked', show, () => carry('import')],
    ] as const) {
      let longest = 0;
      // Keeps the worst of the rounds, not the average, since one long stretch is what a host
      // would notice.
      for (let round = 0; round < ROUNDS; round += 1) longest = Math.max(longest, await longestStretch(ask));
      report(`the main loop is held at a stretch while ${name}`, longest, 'ms', beside);
    }
  } finally {
    host.close();
  }
}

function fill({ running }: HostTrial): void {
  const show = largeShow();
  // Only songs without a source get a media row.
  const songs = show.versions.filter(({ source }) => !source);
  // The index in hexadecimal, filled up to 64 digits: 255 ends in ff after 62 zeros. So no two
  // songs share a fingerprint.
  const fingerprintOf = (index: number) => index.toString(16).padStart(64, '0');
  const media = songs.map(({ id }, index) => ({ id, path: `/songs/${id}.mp4`, fingerprint: fingerprintOf(index) }));
  running.store.save(show, media);
  running.installShowState(show);
  // Not more clean songs than a playlist file may hold.
  const picks = songs.filter(({ rating }) => rating === 'clean').slice(0, MAX_PLAYLIST_ENTRIES);
  const ids = picks.map(({ id }) => id);
  running.store.importPlaylist({ kind: 'kj' }, ids, [], show.versions);
  // One by one, each of them would wait for the disk.
  using db = openShowFile(join(running.profileFolder, 'show.sqlite'), { readOnly: false });
  const history = new Collections(db, () => {});
  // One transaction around all performances, so the disk is waited for once at the commit.
  db.exec('BEGIN');
  for (let index = 0; index < PERFORMANCES; index += 1) {
    // The empty defaults stand in if there are fewer songs than performances.
    const { id: versionId = '', title = '', artist = '' } = songs[index] ?? {};
    // Each performance is a millisecond after the one before, which gives the history a clear
    // order.
    const at = new Date(index).toISOString();
    const song = { generationId: `${index}`, versionId, title, artist, at };
    history.record({ ...song, singerId: 'zoe', singer: 'Zoë', outcome: 'completed' });
  }
  db.exec('COMMIT');
}
