/*
 * Plays one song with a pause and a seek, and checks that the show reports count it once and that
 * the exported table has it. The single test goes on with one application: an empty report, a
 * running track, the finished show, then three exports through the host's dialog. Of these the
 * first is saved, the second is refused, and the third is still open when the application quits.
 */
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { click, find } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { startApp } from './start-app.ts';

let profile = '';
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-sung-'));
});
afterEach(() => rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));

const patiently = { timeout: 60_000 };

/** In the dialog that asks for the new file's name. */
async function nameFile(host: Page, path: string): Promise<void> {
  // Keys go to whatever has the focus, so the dialog has to stand before any is pressed.
  await find(host, 'Export', 'button');
  // Selects the name already in the field, so that typing replaces it.
  await host.keyboard.down('Control');
  await host.keyboard.press('a');
  await host.keyboard.up('Control');
  await host.keyboard.type(path);
  await click(host, 'Export', 'button');
}

test('a song that was paused and sought in stands once in its report, and in the table of the night', async () => {
  prepareNight(profile, { songs: [{ id: 'a', seconds: 120 }], requests: [['Ana', 'a']], settings: {} });
  const { host, quit, kill } = await startApp({
    profile,
    screens: [
      { width: 1280, height: 800 },
      { width: 1280, height: 720 },
    ],
  });
  onTestFinished(kill);
  const positionOf = () => host.evaluate(() => qmr.getTimeline().then(({ position }) => position));
  const reports = () => host.evaluate(() => qmr.showReports.page('all', 0));

  expect(await reports()).toMatchObject({ rows: [], active: false });
  await host.evaluate(() => qmr.playPause());
  // More than two seconds are played before the pause, which the duration below relies on.
  await expect.poll(positionOf, patiently).toBeGreaterThan(2);
  await expect.poll(async () => (await reports()).totals.tracks, patiently).toBe(1);
  // A show can't be finished while its track is still running.
  await expect(host.evaluate(() => qmr.showReports.finish())).rejects.toThrow('Stop the current track');
  await host.evaluate(() => qmr.playPause());
  const sought = await host.evaluate(async () => {
    // A seek names the playback it is meant for. Position 116 of 120 leaves four seconds, so the
    // song soon ends by itself.
    const { generation } = await qmr.getTimeline();
    return qmr.seek({ generation: generation ?? '', position: 116 });
  });
  expect(sought).toEqual({ ok: true });
  await host.evaluate(() => qmr.playPause());
  // No playback any more means that the song is over, and the report can be read in its final
  // state.
  await expect.poll(() => host.evaluate(() => qmr.getState().then(({ playback }) => playback)), patiently).toBeNull();

  const { rows, totals } = await reports();
  expect(rows).toMatchObject([{ tracks: 1, singers: 1, active: true }]);
  // Over 2 s were played before the pause and about 4 s after the seek, some 6 s together.
  expect(totals.durationMs).toBeGreaterThan(4000);
  const tracks = await host.evaluate((id) => qmr.showReports.tracks(id, 0), rows[0]?.id ?? '');
  expect(tracks.tracks).toMatchObject([{ songId: 'a', title: 'Song a' }]);
  await host.evaluate(() => qmr.showReports.finish());
  expect(await reports()).toMatchObject({ active: false });

  const exportAll = () => host.evaluate(() => qmr.exportHistory({ query: 'lanterns', singerId: '' }));
  // Not awaited yet: the answer comes only after the dialog is filled in, which the next line
  // does.
  const saved = exportAll();
  await nameFile(host, join(profile, 'night'));
  expect(await saved).toEqual({ status: 'saved', count: 1 });
  // The name was typed without an ending, and the file has ".csv". The query "lanterns" has found
  // "The Lanterns", so case doesn't matter.
  const table = join(profile, 'night.csv');
  expect(readFileSync(table, 'utf8')).toContain('"Ana","The Lanterns","Song a","completed"\r\n');

  const { mtimeMs } = statSync(table);
  const refused = exportAll();
  // This time the name of an existing file. Even after "Replace" the export is refused, and the
  // unchanged modification time shows that nothing was written.
  await nameFile(host, table);
  await find(host, 'Replace', 'button');
  await click(host, 'Replace', 'button');
  expect(await refused).toEqual({ status: 'already-exists' });
  expect(statSync(table).mtimeMs).toBe(mtimeMs);

  // The page goes while it waits for its answer.
  const open = exportAll().catch(() => {});
  await find(host, 'Export', 'button');
  expect(await quit()).toBe(0);
  // The evaluation may fail when its page goes, which the `catch` above swallows. Awaiting it
  // keeps it from outliving the test.
  await open;
});
