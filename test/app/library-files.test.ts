/*
 * Plays one story through the started application twice, once by mouse and once by keyboard:
 * import a folder, move a song's file on the disk, then relink it. `start` leaves the running
 * application in `app`, where the test quits it and `afterEach` kills it. Both starts use the same
 * profile, so the request made before the move can be compared with what the second run loads.
 */
import { copyFileSync, mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { keyboard, mouse } from './hands.ts';
import { makeSong, prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

let home = '';
let app: StartedApp | null = null;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'melvane-files-'));
  vi.stubEnv('HOME', home);
});
afterEach(async () => {
  await app?.kill();
  app = null;
  vi.unstubAllEnvs();
  // A process that is just ending may still hold or write files here; rmSync then tries again, up
  // to 20 times, waiting 100 ms longer each time.
  rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

async function start(): Promise<Page> {
  app = await startApp({ profile: join(home, 'profile'), screens: [{ width: 1440, height: 900 }] });
  await app.host.waitForSelector('main h2');
  return app.host;
}

/** In the home folder: three songs in three folders, a copy of one, an empty file and one that is no song. */
function fillDrive(): void {
  const songs = ['Velda Quince - Night Bus.mp4', 'Songbarn/Ida Pell - Fog.mp4', 'Songbarn/Duets/Юрій - Трамвай.mp4'];
  for (const [index, song] of songs.entries()) {
    const path = join(home, 'Drive', song);
    mkdirSync(dirname(path), { recursive: true });
    makeSong(path, { id: `${index}`, seconds: 1 });
  }
  copyFileSync(join(home, 'Drive/Songbarn/Ida Pell - Fog.mp4'), join(home, 'Drive/Fog again.mp4'));
  writeFileSync(join(home, 'Drive/Empty.mp4'), '');
  writeFileSync(join(home, 'Drive/Read me.txt'), 'Songs.');
}

test.each([
  ['mouse', mouse],
  ['keyboard', keyboard],
] as const)('by %s: a drive comes into the library, and a song whose file was moved comes back', async (_, hands) => {
  fillDrive();
  prepareNight(join(home, 'profile'), { songs: [], requests: [], settings: {} });
  const first = await start();
  await hands.chooseFromMenu(first, 'File', 'Import Folder…');
  await hands.chooseFile(first, 'Drive', 'Import');
  // Three songs, the copy and the empty file make 5 processed. The copy is the duplicate, the
  // empty file the failure, Read me.txt the skipped file; Drive, Songbarn and Duets are the 3
  // folders.
  const counts = '5 processed · 3 imported · 1 duplicate · 1 failed · 3 folders scanned · 1 other file skipped';
  await first.waitForSelector(`main ::-p-text(Import complete)`);
  expect(await first.$eval('main section [role=status]', (line) => line.textContent)).toBe(counts);
  await first.$eval('main summary', (summary) => summary.click());
  await first.waitForSelector('main details li');
  expect(await first.$$eval('main details li', (rows) => rows.map((row) => row.textContent))).toContain(
    'Drive/Empty.mp4Failed — The file is empty and cannot be imported.',
  );
  const requested = await first.evaluate(async () => {
    const { versions } = await qmr.getState();
    const versionId = versions.find(({ title }) => title === 'Night Bus')?.id ?? '';
    await qmr.command({ type: 'request', requestId: 'wish', singerId: null, versionId });
    return (await qmr.getState()).requests;
  });
  expect(requested).toHaveLength(1);
  expect(await app?.quit()).toBe(0);

  // Folder and name both change, and the application has quit before, so it first meets the loss
  // at its next start.
  renameSync(join(home, 'Drive/Velda Quince - Night Bus.mp4'), join(home, 'Drive/Songbarn/Night Bus.mp4'));
  const second = await start();
  await hands.press(second, 'Review Missing Files');
  // Duplicate and empty file never became library entries, hence 3 files and not 5.
  await second.waitForSelector('dialog ::-p-text(Checked 3 local files. 1 need attention.)');
  await hands.press(second, 'Relink file for Night Bus');
  await hands.chooseFile(second, join('Drive', 'Songbarn', 'Night Bus.mp4'), 'Relink');
  await second.waitForSelector('dialog ::-p-text(Song file relinked.)');
  await hands.press(second, 'Check Again');
  await second.waitForSelector('dialog ::-p-text(Checked 3 local files. 0 need attention.)');
  await hands.press(second, 'Close');
  await second.waitForFunction(() => !document.querySelector('dialog'));
  // The request holds a version id. Equal requests therefore mean that the song was relinked under
  // its old id, and that the wish outlived the restart.
  expect((await second.evaluate(() => qmr.getState())).requests).toEqual(requested);
  expect(await app?.quit()).toBe(0);
});
