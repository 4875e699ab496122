/*
 * Drives the started application through its own menus and file dialogs to save a session, load
 * it, open it from a launch, and carry a set-up to a second profile. Each test works in a fresh
 * temporary profile, and `app` holds the instance that runs now. A restore or an import restarts
 * the application, so `app` has to be replaced by what `restarted()` gives before a page is asked
 * again. `nameFile` answers the dialog that a menu entry has opened, while `addSinger` and
 * `singers` go past the interface, through the bridge.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, onTestFinished, test } from 'vitest';
import '../../ui/src/window-bridges.ts';
import { Store } from '../../src/main/store/store.ts';
import { click, find, type Hands, keyboard, mouse, readWarning } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

let profile = '';
let app: StartedApp | null = null;
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-session-'));
  prepareNight(profile, { songs: [], requests: [], settings: {} });
});
afterEach(async () => {
  // The kill comes first, because a running application still writes into the profile. The retries
  // cover a folder that stays busy for a moment.
  await app?.kill();
  app = null;
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

/** In the file dialog that opens. */
async function nameFile(host: Page, path: string, button: string): Promise<void> {
  await find(host, button, 'button');
  // The button was looked for only to know that the dialog is there. Control+A selects the
  // suggested name, so that the typed path replaces it, and Enter confirms in place of a click.
  await host.keyboard.down('Control');
  await host.keyboard.press('a');
  await host.keyboard.up('Control');
  await host.keyboard.type(path);
  await host.keyboard.press('Enter');
}

/**
 * The name serves as the id too, so one show can't hold two singers of the same name here.
 */
const addSinger = (host: Page, name: string) =>
  host.evaluate((singer) => qmr.command({ type: 'addSinger', singer }), { id: name, name });
const singers = (host: Page) =>
  host.evaluate(() => qmr.getState().then((show) => show.singers.map(({ name }) => name)));

async function launchWith(file: string): Promise<void> {
  // This ends only while an application runs with the same profile and takes the file over. The
  // script's path is relative, so the tests have to run from the project's root.
  await once(spawn(process.execPath, ['src/main/start.ts', `--user-data-dir=${profile}`, file]), 'exit');
}

const restoreFolder = () => join(profile, 'show-restore-backups');
const screens = [{ width: 1280, height: 800 }];

test.each<readonly [string, Hands]>([
  ['mouse', mouse],
  ['keyboard', keyboard],
])('a night is saved and goes on, and comes back as it was: %s', async (_, hands) => {
  app = await startApp({ profile, screens });
  await addSinger(app.host, 'Ana');
  await hands.chooseFromMenu(app.host, 'File', 'Save Session As…');
  await nameFile(app.host, join(profile, 'first'), 'Save');
  await app.host.waitForSelector('::-p-text(Show backup saved.)');

  await addSinger(app.host, 'Bo');
  await hands.chooseFromMenu(app.host, 'File', 'Load Session…');
  // `first` was typed on saving, yet the file is called `first.json.zsn`: the endings are added
  // for the host.
  await nameFile(app.host, join(profile, 'first.json.zsn'), 'Load');
  const accept = await app.host.waitForSelector('>>> ::-p-aria([name="Restore and Restart"][role="button"])');
  const box = await accept?.evaluate((button) => button.closest('[role], dialog')?.textContent);
  // The count is that of the file. The running show has two singers by now, since Bo came after
  // the saving.
  expect(box).toContain('1 singer, 0 songs and 0 requests');
  await hands.press(app.host, 'Restore and Restart');
  app = await app.restarted();
  expect(await singers(app.host)).toEqual(['Ana']);
  expect(readdirSync(restoreFolder())).toHaveLength(1);
});

test('a session opens when it is given to a launch, also to that of an application that runs', async () => {
  const session = join(profile, 'night.zsn');
  // The session is taken from the empty show without the application, and the store is closed
  // before the application opens the same database.
  const store = new Store(join(profile, 'show.sqlite'));
  await store.backup(session);
  store.close();

  app = await startApp({ profile, screens, arguments: [session] });
  // Declining leaves the show as it is. Ana then makes the later restore visible: with it the list
  // is empty again.
  await click(app.host, 'Cancel', 'button');
  await addSinger(app.host, 'Ana');
  await launchWith(join(profile, 'missing.zsn'));
  expect(await readWarning(app.host)).toContain('Choose a valid Melvane session');
  await launchWith(session);
  await click(app.host, 'Restore and Restart', 'button');
  app = await app.restarted();
  expect(await singers(app.host)).toEqual([]);

  await launchWith(session);
  await find(app.host, 'Restore and Restart', 'button');
  // While one question is open, a second file brings only a warning. The first question stays,
  // which is why it can still be cancelled.
  await launchWith(join(profile, 'another.zsn'));
  expect(await readWarning(app.host)).toContain('then open the session again');
  await click(app.host, 'Cancel', 'button');
  await expect.poll(() => readdirSync(profile).filter((name) => name.startsWith('.qmr'))).toEqual([]);
});

test('a host’s set-up moves to another computer, and his songs play there', async () => {
  prepareNight(profile, { songs: [{ id: 'a', seconds: 20 }], requests: [], settings: { audioOutputId: 'old' } });
  const otherProfile = mkdtempSync(join(tmpdir(), 'melvane-session-'));
  // `afterEach` knows only `profile`. This runs after it, when the application that uses the other
  // folder has been killed.
  onTestFinished(() => rmSync(otherProfile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }));
  prepareNight(otherProfile, { songs: [], requests: [], settings: {} });
  const file = join(profile, 'set-up.json');

  app = await startApp({ profile, screens });
  await mouse.chooseFromMenu(app.host, 'File', 'Export Current Configuration…');
  await nameFile(app.host, file, 'Export');
  expect(await readWarning(app.host)).toContain('Configuration exported');
  // The first application has to end here: once `app` is overwritten, `afterEach` no longer
  // reaches it.
  await app.quit();

  app = await startApp({ profile: otherProfile, screens: [...screens, ...screens] });
  await mouse.chooseFromMenu(app.host, 'File', 'Import Configuration…');
  await nameFile(app.host, file, 'Import');
  await click(app.host, 'Import and Restart', 'button');
  app = await app.restarted();
  // This profile was prepared without songs, so `a` can only have come with the import.
  await app.host.evaluate(() => qmr.playSongNow('a'));
  await expect
    .poll(() => app?.host.evaluate(() => qmr.getTimeline().then(({ position }) => position)), { timeout: 30_000 })
    .toBeGreaterThan(1);
});
