import { copyFileSync, mkdirSync, mkdtempSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, sep } from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../../ui/src/window-bridges.ts';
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
  rmSync(home, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

async function start(): Promise<Page> {
  app = await startApp({ profile: join(home, 'profile'), screens: [{ width: 1440, height: 900 }], args: [] });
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

/** The application starts twice, which takes long on a busy computer. */
const patiently = { timeout: 120_000 };

/** How somebody works with the window. */
interface Hands {
  chooseFromFileMenu(host: Page, item: string): Promise<void>;
  press(host: Page, button: string): Promise<void>;
  /** In the file dialog that opens, from the home folder on. */
  chooseFile(host: Page, path: string, button: string): Promise<void>;
}

const find = (host: Page, name: string, role: string) =>
  host.waitForSelector(`>>> ::-p-aria([name="${name}"][role="${role}"])`);
const click = async (host: Page, name: string, role: string, count = 1) =>
  (await find(host, name, role))?.click({ count });

const mouse: Hands = {
  async chooseFromFileMenu(host, item) {
    await click(host, 'File', 'menuitem');
    await click(host, item, 'menuitem');
  },
  press: (host, button) => click(host, button, 'button'),
  async chooseFile(host, path, button) {
    const [name = '', ...folders] = path.split(sep).reverse();
    for (const folder of folders.reverse()) await click(host, folder, 'option', 2);
    await click(host, name, 'option');
    await click(host, button, 'button');
  },
};

/** Also inside the menu and the file dialog, which nobody can look into from the page. */
async function focusedName(host: Page): Promise<string> {
  const nodes = [await host.accessibility.snapshot()];
  // The list grows while it is walked: whatever lies deeper comes later.
  for (const node of nodes) nodes.push(...(node?.children ?? []));
  return nodes.findLast((node) => node?.focused)?.name ?? '';
}
async function goTo(host: Page, name: string, key: 'Tab' | 'ArrowDown'): Promise<void> {
  for (let steps = 0; !(await focusedName(host)).startsWith(name); steps += 1) {
    if (steps === 100) throw new Error(`The keyboard doesn't reach "${name}".`);
    await host.keyboard.press(key);
  }
}

const keyboard: Hands = {
  async chooseFromFileMenu(host, item) {
    await host.keyboard.press('F10');
    await host.keyboard.press('Enter');
    await goTo(host, item, 'ArrowDown');
    await host.keyboard.press('Enter');
  },
  async press(host, button) {
    await find(host, button, 'button');
    await goTo(host, button, 'Tab');
    await host.keyboard.press('Enter');
  },
  async chooseFile(host, path, button) {
    await find(host, button, 'button');
    await host.keyboard.type(`~/${path}`);
    await goTo(host, button, 'Tab');
    await host.keyboard.press('Enter');
  },
};

test.each([
  ['mouse', mouse],
  ['keyboard', keyboard],
] as const)(
  'by %s: a drive comes into the library, and a song whose file was moved comes back',
  patiently,
  async (_, hands) => {
    fillDrive();
    prepareNight(join(home, 'profile'), { songs: [], requests: [], settings: {} });
    const first = await start();
    await hands.chooseFromFileMenu(first, 'Import Folder…');
    await hands.chooseFile(first, 'Drive', 'Import');
    const counts = '5 processed · 3 imported · 1 duplicates · 1 failed · 3 folders scanned · 1 other files skipped';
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

    renameSync(join(home, 'Drive/Velda Quince - Night Bus.mp4'), join(home, 'Drive/Songbarn/Night Bus.mp4'));
    const second = await start();
    await hands.press(second, 'Review Missing Files');
    await second.waitForSelector('dialog ::-p-text(Checked 3 local files. 1 need attention.)');
    await hands.press(second, 'Relink file for Night Bus');
    await hands.chooseFile(second, join('Drive', 'Songbarn', 'Night Bus.mp4'), 'Relink');
    await second.waitForSelector('dialog ::-p-text(Song file relinked.)');
    await hands.press(second, 'Check Again');
    await second.waitForSelector('dialog ::-p-text(Checked 3 local files. 0 need attention.)');
    await hands.press(second, 'Close');
    await second.waitForFunction(() => !document.querySelector('dialog'));
    expect((await second.evaluate(() => qmr.getState())).requests).toEqual(requested);
    expect(await app?.quit()).toBe(0);
  },
);
