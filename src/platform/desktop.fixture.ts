/*
 * Starts the real desktop on a temporary folder that holds both its profile and the pages of the
 * test. A puppeteer connection, made when a page is first asked for, reaches the same browser
 * through its debugging port. Tests can so act through the desktop's own interface and look at the
 * result from inside the page.
 */
import { readFileSync } from 'node:fs';
import { mkdir, mkdtemp, readlink, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import puppeteer, { type Browser, type Page } from 'puppeteer-core';
import { readApplicationFacts } from './application-facts.ts';
import { startDesktop } from './index.ts';
import type { AppWindow, Desktop, WindowOptions } from './platform.ts';

/** The real runtime with pages of a test's own, and a second way into them. */
export interface TestDesktop {
  readonly desktop: Desktop;
  /** Opens and loads a window with what a test says, and something sensible for the rest. */
  open(options: Partial<WindowOptions> & Pick<WindowOptions, 'page'>): Promise<AppWindow>;
  /** The page that shows this address. */
  pageAt(address: string): Promise<Page>;
  killBrowser(): Promise<void>;
  close(): Promise<void>;
}

export async function startTestDesktop(
  screens: string,
  pages: Readonly<Record<string, string | Uint8Array>>,
): Promise<TestDesktop> {
  const folder = await mkdtemp(join(tmpdir(), 'melvane-desktop-'));
  const pagesFolder = join(folder, 'pages');
  // The empty `system.js` comes first, so a test that brings its own replaces it.
  for (const [name, content] of Object.entries({ 'system.js': '', ...pages })) {
    // A name may contain folders, such as "songs/one.html".
    await mkdir(dirname(join(pagesFolder, name)), { recursive: true });
    await writeFile(join(pagesFolder, name), content);
  }
  // Must be set before the desktop starts: the browser's arguments are built from it, and only
  // with test screens do they ask for the debugging port that `connect` needs. It stays set for
  // the rest of the process.
  process.env.MELVANE_TEST_SCREENS = screens;
  const facts = readApplicationFacts(join(import.meta.dirname, '../..'));
  const application = { facts, quit() {}, attachDesktop() {} };
  const desktop = await startDesktop(application, {
    profileFolder: folder,
    pagesFolder,
    title: 'Test',
    background: '#090e18',
    comingUp() {},
  });

  const connect = () => {
    // The browser writes this file itself: the port on the first line, the path of its socket on
    // the second.
    const [port, path] = readFileSync(join(folder, 'browser/DevToolsActivePort'), 'utf8').split('\n');
    return puppeteer.connect({ browserWSEndpoint: `ws://127.0.0.1:${port}${path}`, defaultViewport: null });
  };
  let browser: Browser | null = null;

  return {
    desktop,
    async open(options) {
      const window = await desktop.createWindow({
        title: options.page,
        width: 800,
        height: 600,
        position: null,
        background: '#000000',
        shown: 'focused',
        zoom: 1,
        bridge: null,
        menu: 'none',
        ...options,
      });
      await window.load();
      return window;
    },
    async pageAt(address) {
      // After `killBrowser` the old connection is dead and a new browser has another port, so the
      // file is read anew.
      if (!browser?.connected) browser = await connect();
      // Compares only the end, so a test can leave out the origin.
      const target = await browser.waitForTarget((target) => target.url().endsWith(address));
      const page = await target.page();
      if (!page) throw new Error(`Nothing shows ${address}.`);
      return page;
    },
    async killBrowser() {
      // The lock links to "COMPUTER-PROCESS", and the computer's name may itself contain hyphens:
      // "my-pc-4711" gives 4711.
      const holder = await readlink(join(folder, 'browser/SingletonLock'));
      process.kill(Number(holder.split('-').at(-1)), 'SIGKILL');
    },
    async close() {
      // Only lets go of the connection. Ending the browser is left to `desktop.close`, and the
      // folder is removed after that.
      await browser?.disconnect();
      await desktop.close();
      await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
    },
  };
}
