/*
 * Tests the application as a process: what a start writes, what a later launch passes on, what
 * each window may ask, how it quits in the middle of work, and how it recovers when pages or the
 * browser are lost. Each test gets an empty temporary profile and calls `start`, which keeps the
 * application in `started` for the cleanup. Questions go through the bridge in the pages, and the
 * answers are held against the log, the settings and the database in the profile. `launch` runs a
 * second process on that profile, and `connect` attaches to whichever browser runs at the moment.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { text } from 'node:stream/consumers';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import '../../ui/src/window-bridges.ts';
import type { Settings } from '../../src/domain/settings/settings.ts';
import { SHOW_SCHEMA_VERSION } from '../../src/main/store/schema.ts';
import { click, readWarning } from './hands.ts';
import { prepareNight } from './karaoke-night.ts';
import { type StartedApp, startApp } from './start-app.ts';

const screens = [
  { width: 1920, height: 1080 },
  { width: 1280, height: 720 },
];
/** It takes half a second on a computer that has nothing else to do. */
const patiently = { timeout: 60_000, interval: 20 };

let profile = '';
let started: StartedApp | null = null;
beforeEach(() => {
  profile = mkdtempSync(join(tmpdir(), 'melvane-shell-'));
});
afterEach(async () => {
  await started?.kill();
  started = null;
  rmSync(profile, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
});

async function start(): Promise<StartedApp> {
  started = await startApp({ profile, screens });
  return started;
}
const inProfile = (name: string) => readFileSync(join(profile, name), 'utf8');
/**
 * Read from the disk at each call, so that a poll sees a saving as soon as it has landed. Nothing
 * is checked or filled in: a setting that the file lacks is undefined here.
 */
const storedSettings = (): Settings => JSON.parse(inProfile('settings.json'));

/** Another launch with the same profile, which ends by itself. */
async function launch(...args: readonly string[]) {
  const child = spawn(process.execPath, ['src/main/start.ts', `--user-data-dir=${profile}`, ...args], {
    cwd: resolve(import.meta.dirname, '../..'),
    stdio: ['ignore', 'ignore', 'pipe'],
    env: { ...process.env, DISPLAY: '' },
  });
  // The errors are read while the process still runs. Waiting for the exit first could last
  // forever, because a child that fills the pipe stops until somebody reads it.
  const [errors] = await Promise.all([text(child.stderr), once(child, 'exit')]);
  return { status: child.exitCode, errors };
}

/** To the browser that runs now. */
async function connect(): Promise<Browser> {
  // Chromium writes the port on the first line and the path on the second, with its leading slash.
  // While the file is missing this throws, so callers that wait for a new browser try again.
  const [port, path] = inProfile('browser/DevToolsActivePort').split('\n');
  return puppeteer.connect({ browserWSEndpoint: `ws://127.0.0.1:${port}${path}`, defaultViewport: null });
}

/**
 * Turns a refusal into text that can be compared. Only the first line counts, since a stack may
 * follow it, and `answered` makes a test fail when a question is let through that should be
 * refused. `ask` runs inside the page and can't use variables of the test.
 */
const sentence = (page: Page, ask: () => Promise<unknown>) =>
  page.evaluate(ask).then(
    () => 'answered',
    (error: Error) => error.message.split('\n')[0],
  );

test('the first start, a later launch, and what each window may ask', async () => {
  const app = await start();
  const display = await app.display();
  await display.waitForFunction(() => document.readyState === 'complete');
  // The pattern spans the whole file: a first start logs this one line and nothing else.
  expect(inProfile('melvane.log')).toMatch(/^\{"time":"[^"]+Z","event":"startup"\}\n$/);
  expect(storedSettings().hostSetupPending).toBe(true);

  // In a record the promise isn't waited for: the page listens before the launch.
  const asked = await app.host.evaluateHandle(() => ({
    action: new Promise((resolve) => void qmr.onAppAction(resolve)),
  }));
  expect(await launch('--settings')).toMatchObject({ status: 0 });
  expect(await asked.evaluate(({ action }) => action)).toBe('preferences');

  // The refusal depends on who asks: the host's page gets an answer to the same question.
  expect(await sentence(display, () => qmr.getState())).toBe('Operation unavailable');
  const missed = await app.host.evaluate(async () => {
    await qmr.getMissingSongReviews();
    // The page listens before it adds the request, or the news could pass before anybody hears it.
    // The spaces around the name are gone in what it is told.
    const told = new Promise((resolve) => void qmr.onMissingSongReviews(resolve));
    await qmr.addMissingSongRequest({ singer: ' Ana ', title: 'Fog', artist: '' });
    return told;
  });
  expect(missed).toMatchObject([{ singer: 'Ana', title: 'Fog', status: 'pending' }]);
  // The cast gets a wrong name past the type checker, so that the check at run time has to catch
  // it.
  expect(await sentence(app.host, () => qmr.revealConfigFile('else' as 'log'))).toBe('Invalid configuration file.');

  expect(await app.quit()).toBe(0);
  // The database is opened only after the application has quit, so this judges what it left on the
  // disk.
  const show = new DatabaseSync(join(profile, 'show.sqlite'));
  expect(show.prepare('PRAGMA user_version').get()).toEqual({ user_version: SHOW_SCHEMA_VERSION });
  expect(show.prepare('PRAGMA integrity_check').get()).toEqual({ integrity_check: 'ok' });
  show.close();
});

test('preferences saved in the same moment from three places are all kept', async () => {
  const app = await start();
  await app.host.evaluate(() => qmr.appReady());
  // Likewise: the page has asked before the key comes.
  const asked = await app.host.evaluateHandle(() => ({
    saved: Promise.all([
      qmr.saveSettings({ masterVolume: 0.25 }),
      qmr.saveSettings({ hostZoom: 90 }),
      qmr.cycleAccentColor(),
    ]),
  }));
  await app.host.keyboard.down('Control');
  await app.host.keyboard.press('Equal');
  await app.host.keyboard.up('Control');
  expect((await asked.evaluate(({ saved }) => saved))[2]).toBe('pink');
  // The key changes the zoom after 90 was saved, so 90 may not stay. The press doesn't wait for
  // the saving, hence the poll.
  await expect.poll(() => storedSettings().hostZoom).not.toBe(90);
  // If one of the savings wrote back an older copy of all settings, the volume or the colour would
  // be lost here.
  expect(storedSettings()).toMatchObject({ masterVolume: 0.25, accentColor: 'pink' });
  expect(await sentence(app.host, () => qmr.saveSettings({ volume: 1 } as object))).toBe('Unknown settings: volume');
  expect(await app.quit()).toBe(0);
});

test('nonsense in the files: preferences stop the start, keys do not', async () => {
  // This is proper JSON, and only the value is refused. The file has to stay as the host wrote it,
  // not be replaced by defaults.
  writeFileSync(join(profile, 'settings.json'), '{"masterVolume": 2}');
  const { status, errors } = await launch();
  expect(status).toBe(1);
  expect(errors).toContain(`Unable to start Tarnwick Karaoke\nCould not read settings at ${profile}/settings.json: `);
  expect(inProfile('settings.json')).toBe('{"masterVolume": 2}');

  rmSync(join(profile, 'settings.json'));
  // The text breaks off in the middle. The application starts all the same with usable shortcuts,
  // reports the error beside them, and leaves the file alone.
  writeFileSync(join(profile, 'keybindings.json'), '{"search": ');
  const app = await start();
  expect(await app.host.evaluate(() => qmr.getShortcuts())).toMatchObject({
    shortcuts: { playPause: ['Space'] },
    error: expect.stringContaining('Could not read keyboard shortcuts at '),
  });
  expect(inProfile('keybindings.json')).toBe('{"search": ');
  expect(await app.quit()).toBe(0);
});

test('quitting in the middle of work: a song plays, an import reads a large file, a box is open', async () => {
  prepareNight(profile, { songs: [{ id: 'a', seconds: 60 }], requests: [['Ana', 'a']], settings: {} });
  const folder = join(profile, 'from the drive');
  mkdirSync(folder);
  // All of it is read, but none of it lies on the disk.
  writeFileSync(join(folder, 'endless.mp4'), '');
  // 64 × 1024³ bytes are 64 GiB, enough that the hashing still goes on when the application is
  // told to quit.
  truncateSync(join(folder, 'endless.mp4'), 64 * 1024 ** 3);
  const { host, quit } = await start();
  await expect.poll(() => host.evaluate(() => qmr.playPause()), patiently).toEqual({ ok: true });

  // Not awaited, because the import doesn't end within this test. The catch takes the error that
  // comes when the page goes away with the call still open.
  host.evaluate(() => qmr.importFiles('folder')).catch(() => {});
  const open = await host.waitForSelector('>>> ::-p-aria([name="Import"][role="button"])');
  await host.keyboard.type(folder);
  await host.keyboard.press('Enter');
  await host.waitForSelector('>>> ::-p-aria([name="from the drive"])');
  const importAgain = () => sentence(host, () => qmr.importFiles('files'));
  // The import counts as begun while its dialog is still open, and it also bars one of the other
  // kind, `files` instead of `folder`.
  expect(await importAgain()).toBe('An import is already in progress.');
  await open?.click();
  await expect.poll(() => host.evaluate(() => qmr.imports.status()), patiently).toMatchObject({ phase: 'hashing' });
  expect(await importAgain()).toBe('An import is already in progress.');
  host.evaluate(() => qmr.chooseDisplayLogo()).catch(() => {});

  const begun = performance.now();
  expect(await quit()).toBe(0);
  // Quitting has to break off the hashing and leave the open box unanswered, not wait for either.
  expect(performance.now() - begun).toBeLessThan(10_000);
  const show = new DatabaseSync(join(profile, 'show.sqlite'));
  expect(show.prepare('PRAGMA integrity_check').get()).toEqual({ integrity_check: 'ok' });
  show.close();
});

/** As the system does when memory runs out. */
function killNetworkProcess(): void {
  const commandOf = (id: string) => {
    // A process can end between the listing and the reading. It then counts as one without a
    // command and matches nothing.
    try {
      return readFileSync(`/proc/${id}/cmdline`, 'utf8');
    } catch {
      return '';
    }
  };
  // The profile's path tells this browser from others on the same computer.
  const isOurs = (command: string) => command.includes('NetworkService') && command.includes(profile);
  const found = readdirSync('/proc').find((id) => /^\d+$/.test(id) && isOurs(commandOf(id)));
  // If none was found, the number is NaN and `process.kill` throws, so the test can't go on
  // without having killed anything.
  process.kill(Number(found), 'SIGKILL');
}

test('lost pages, connections and a lost browser come back by themselves, and the song goes on where it was', async () => {
  prepareNight(profile, { songs: [{ id: 'a', seconds: 300 }], requests: [['Ana', 'a']], settings: {} });
  const app = await start();
  await app.display();
  for (const name of ['Window', 'Queue Display', 'Open Queue Display']) await click(app.host, name, 'menuitem');
  await app.queueDisplay();
  await expect.poll(() => app.host.evaluate(() => qmr.playPause()), patiently).toEqual({ ok: true });

  const crashed = await app.host.createCDPSession();
  // A page that crashes doesn't answer, so nothing waits for it.
  crashed.send('Page.crash').catch(() => {});
  await expect.poll(() => inProfile('melvane.log'), patiently).toContain('renderer-exited');
  const pageNamed = async (browser: Browser, name: string) => {
    const page = (await browser.pages()).find((page) => page.url().includes(`/${name}/`));
    // The error is what makes `vi.waitFor` try again until the page is back. Pages are looked up
    // anew for each question, since one that was found before may be gone.
    if (!page) throw new Error(`There is no page "${name}".`);
    return page;
  };
  const ask = async <T>(browser: Browser, question: () => T) =>
    (await pageNamed(browser, 'renderer')).evaluate(question);
  const playback = (browser: Browser) =>
    ask(browser, () => qmr.getState().then((state) => state.playback?.status)).catch(() => null);
  const position = (browser: Browser) => ask(browser, () => qmr.getTimeline().then(({ position }) => position));
  const first = await connect();
  // The host's page was lost, yet the song has played on without it.
  await expect.poll(() => playback(first), patiently).toBe('playing');

  await expect.poll(() => position(first), patiently).toBeGreaterThan(2);
  killNetworkProcess();
  await expect.poll(() => playback(first), patiently).toBe('paused');
  expect(await readWarning(await pageNamed(first, 'renderer'))).toContain('Singer display restarted');
  const video = async () => (await pageNamed(first, 'display')).$eval('video', ({ currentTime }) => currentTime);
  // The song was past 2 seconds before the kill and is paused now. A video that had begun anew
  // would stand near 0 and never get here.
  await expect.poll(video, patiently).toBeGreaterThan(2);
  expect(await ask(first, () => qmr.playPause())).toEqual({ ok: true });

  const browserCrash = await first.target().createCDPSession();
  // Removed before the crash, so that `connect` can't read the old browser's port: it fails until
  // the new one has written its own.
  rmSync(join(profile, 'browser/DevToolsActivePort'));
  browserCrash.send('Browser.crash').catch(() => {});
  const second = await vi.waitFor(connect, patiently);
  await expect.poll(() => playback(second), patiently).toBe('paused');
  const host = await vi.waitFor(() => pageNamed(second, 'renderer'), patiently);
  expect(await readWarning(host)).toContain('Singer display restarted');
  await vi.waitFor(() => pageNamed(second, 'display'), patiently);
  const queue = await vi.waitFor(() => pageNamed(second, 'queue-display'), patiently);
  await queue.waitForFunction(() => document.body.textContent?.includes('Ana'));
  // This only lets go of the browser. Closing it would end it under the application, which has yet
  // to quit by itself.
  await second.disconnect();
  expect(await app.quit()).toBe(0);
});
