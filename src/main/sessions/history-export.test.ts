/*
 * Exports the history through the host's channel, from a real show into a real temporary folder,
 * so that filter, dialog, file and cleanup are tested together. Each test begins with a new folder
 * and a new show. `sing` fills the history, `host.choose` answers the file dialog, and the
 * folder's content afterwards shows what was written and what was left behind.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs';
import { rmdir } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { canMountExfat, exfatDrive } from '../../../test/fixtures/exfat-drive.ts';
import { exports } from '../../bridges/exports.ts';
import type { PerformanceHistoryEntry } from '../../domain/library/collections.ts';
import { exportsAnswers } from './export-channels.ts';
import { type HostTrial, hostTrial } from './exports.fixture.ts';

// `rmdir` still does its real work, so temporary folders do go away, but as a mock it can be told
// to fail for a single call.
vi.mock(import('node:fs/promises'), async (original) => {
  const files = await original();
  return { ...files, rmdir: vi.fn(files.rmdir) };
});

const ALL = { query: '', singerId: '' };

let folder: string;
let host: HostTrial;
const inFolder = (name: string) => join(folder, name);

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'exports-'));
  host = hostTrial();
  host.channels.answer('host', exports, exportsAnswers(host.running, host.services));
});
afterEach(() => {
  host.close();
  rmSync(folder, { recursive: true });
});

function sing(...songs: readonly Partial<PerformanceHistoryEntry>[]): void {
  // The index is the last digit of the minute: a call takes up to ten songs, each a minute after
  // the one before. A second call begins again at `g0` and 20:00.
  songs.forEach((song, index) => {
    const entry: PerformanceHistoryEntry = {
      generationId: `g${index}`,
      singerId: 'ann',
      singer: 'Ann',
      versionId: 'v',
      title: 'Moon',
      artist: '',
      outcome: 'completed',
      at: `2026-01-01T20:0${index}:00.000Z`,
      ...song,
    };
    host.running.store.save(host.running.state, [], entry);
  });
}

test('a table has what the host sees, newest first, and no cell is a formula', async () => {
  // Each begins a formula in its own way: a plain sign, a sign after a tab and a space, a
  // full-width sign, a control character after a non-breaking space, and an at sign.
  const formulas = ['=1+1', '\t -2', '＝SUM(1)', '\u00a0\u0007x', '@home'];
  // Here the signs are inside the text, so no apostrophe is added. The comma needs the quotes
  // around the cell, and the quotes in the title are doubled.
  sing(...formulas.map((title) => ({ title })), { title: 'Say "Yes"', artist: 'A-ha, 1+1', singer: 'Zoë' });
  // The filter for `ann` leaves this one out, so the count is 6 and not 7.
  sing({ generationId: 'other', singer: 'Bo', singerId: 'bo' });
  host.choose = () => inFolder('night.csv');
  expect(await host.ask(exports.exportHistory, { query: '', singerId: 'ann' })).toEqual({ status: 'saved', count: 6 });
  const cells = formulas.map(
    (title, index) => `"2026-01-01T20:0${index}:00.000Z","Ann","","'${title}","completed"\r\n`,
  );
  // The sixth song, at 20:05, is the newest and comes first; the formulas follow from 20:04 back
  // to 20:00.
  expect(readFileSync(inFolder('night.csv'), 'utf8')).toBe(
    '\ufeff"Performed at","Singer","Artist","Title","Outcome"\r\n' +
      '"2026-01-01T20:05:00.000Z","Zoë","A-ha, 1+1","Say ""Yes""","completed"\r\n' +
      cells.toReversed().join(''),
  );
  // The temporary folder is gone, too.
  expect(readdirSync(folder)).toEqual(['night.csv']);
});

test('an existing file is neither replaced nor touched', async () => {
  sing({});
  writeFileSync(inFolder('mine.csv'), 'mine');
  // One second after the epoch, so that even writing the same content again would show in the
  // time.
  utimesSync(inFolder('mine.csv'), 1, 1);
  host.choose = () => inFolder('mine.csv');
  expect(await host.ask(exports.exportHistory, ALL)).toEqual({ status: 'already-exists' });
  expect(readFileSync(inFolder('mine.csv'), 'utf8')).toBe('mine');
  expect(statSync(inFolder('mine.csv')).mtimeMs).toBe(1000);
  expect(readdirSync(folder)).toEqual(['mine.csv']);
});

test.runIf(canMountExfat)('a memory stick gets the file, too, and keeps what it has', async () => {
  using drive = exfatDrive();
  sing({});
  host.choose = () => join(drive.path, 'night.csv');
  // exFAT has no hard links, so a way to publish the file that needs them would fail here.
  expect(await host.ask(exports.exportHistory, ALL)).toEqual({ status: 'saved', count: 1 });
  expect(await host.ask(exports.exportHistory, ALL)).toEqual({ status: 'already-exists' });
  expect(readdirSync(drive.path)).toEqual(['night.csv']);
});

test('the host is only asked for a name when there is something to write, and once at a time', async () => {
  const choose = vi.fn(() => null);
  host.choose = choose;
  expect(await host.ask(exports.exportHistory, ALL)).toEqual({ status: 'no-results' });
  sing({});
  // No record, a key missing, a key too many, and a query that is too long.
  for (const filter of [null, { query: '' }, { ...ALL, more: 1 }, { ...ALL, query: 'x'.repeat(201) }]) {
    expect(await host.ask(exports.exportHistory, filter)).toEqual({ status: 'invalid-filter' });
  }
  expect(choose).not.toHaveBeenCalled();
  // Both start before either is awaited: the first is still asking for a name when the second
  // comes.
  const both = [host.ask(exports.exportHistory, ALL), host.ask(exports.exportHistory, ALL)];
  expect(await Promise.all(both)).toEqual([{ status: 'cancelled' }, { status: 'busy' }]);
  // The folder `missing` doesn't exist, so here it is the writing that fails, after a name was
  // chosen.
  host.choose = () => inFolder('missing/night.csv');
  expect(await host.ask(exports.exportHistory, ALL)).toEqual({ status: 'failed' });
});

test('a temporary folder that stays holds up the next export until it is gone', async () => {
  sing({});
  host.choose = () => inFolder('night.csv');
  const left = { status: 'cleanup-needed', published: true };
  // The file is in place by then and only the folder around it can't be removed, hence `published:
  // true`.
  vi.mocked(rmdir).mockRejectedValueOnce(new Error('In use.'));
  expect(await host.ask(exports.exportHistory, ALL)).toEqual(left);
  expect(await host.ask(exports.historyExportStatus)).toEqual({ cleanupNeeded: true, published: true });
  expect(await host.ask(exports.exportHistory, ALL)).toEqual(left);
  vi.mocked(rmdir).mockRejectedValueOnce(new Error('In use.'));
  expect(await host.ask(exports.retryHistoryExportCleanup)).toEqual(left);
  // The table and the temporary folder that stayed.
  expect(readdirSync(folder)).toHaveLength(2);
  // The retry gives the result of the first export, which was held back until the folder was gone.
  expect(await host.ask(exports.retryHistoryExportCleanup)).toEqual({ status: 'saved', count: 1 });
  expect(readdirSync(folder)).toEqual(['night.csv']);
  expect(await host.services.exports.shutdown()).toBe(true);
  // After the shutdown no new export begins, even though nothing is left to clean up.
  expect(await host.ask(exports.exportHistory, ALL)).toEqual({ status: 'busy' });
});
