import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import puppeteer, { type Page } from 'puppeteer-core';
import type { QueueDisplayState } from '../../src/bridges/display-state.ts';
import type { QueueView } from '../../src/bridges/queue-view.ts';
import { DEFAULT_SETTINGS } from '../../src/domain/settings/default-settings.ts';
import type { QueueTurn } from '../../src/domain/show/singer-queue.ts';
import { browserPath, buildPage, sendFile } from '../fixtures/built-page.ts';

export interface QueueDisplayPage {
  readonly page: Page;
  show(state: QueueDisplayState): Promise<void>;
  close(): Promise<void>;
}

/** The queue display's page in a real browser, with a stand-in for its bridge. */
export async function openQueueDisplay(): Promise<QueueDisplayPage> {
  const files = await buildPage('queue-display', []);
  // The path is used as it comes, without its leading slash, so an address with a query would not
  // match a built file's name.
  const server = createServer(({ url = '/' }, response) => sendFile(files, url.slice(1), response));
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  const browser = await puppeteer.launch({
    executablePath: browserPath(),
    args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
    defaultViewport: { width: 1280, height: 720 },
  });
  const page = await browser.newPage();
  page.on('pageerror', (error) => console.error('The page failed:', error));
  // Must be registered before `goto`, or the page would start without its bridge.
  await page.evaluateOnNewDocument(() => {
    const bridge = {
      // `showQueue` exists only once the page has subscribed; `show` would throw before that.
      subscribe: (listener: unknown) => Object.assign(globalThis, { showQueue: listener }),
      onPage: () => {},
      ready: () => {},
    };
    Object.assign(globalThis, { qmrQueueDisplay: bridge });
  });
  await page.goto(`http://127.0.0.1:${port}/queue-display/index.html`);
  return {
    page,
    async show(state) {
      // The function runs in the page, and `state` reaches it as a serialized copy.
      await page.evaluate((shown) => {
        (globalThis as unknown as { showQueue(state: unknown): void }).showQueue(shown);
      }, state);
      // Text measured before the fonts are loaded would have other widths. The empty `then` keeps
      // the browser's font set, which cannot be serialized, out of the result.
      await page.evaluate(() => document.fonts.ready.then(() => {}));
    },
    async close() {
      await browser.close();
      server.close();
    },
  };
}

/** With what a test changes. */
export function queueDisplayState(queue: Partial<QueueView>, changes: Partial<QueueDisplayState>): QueueDisplayState {
  // `queue` is merged into the default queue field by field. A `queue` inside `changes` would
  // replace the merged one entirely, as `changes` comes last.
  return {
    queue: {
      now: null,
      next: null,
      upcoming: [],
      roster: [],
      content: 'rotation',
      showPoints: false,
      showSongsSung: false,
      largeText: false,
      autoCycle: false,
      resetKey: 1,
      ...queue,
    },
    logo: null,
    fontFamily: DEFAULT_SETTINGS.fontFamily,
    roomQrUrl: null,
    roomQrTheme: 'night',
    branding: DEFAULT_SETTINGS,
    ...changes,
  };
}

/**
 * `Status` is inferred from the argument, so the result keeps the exact status instead of a plain
 * string.
 */
export function turnOf<Status extends string>(
  names: readonly string[],
  title: string,
  status: Status,
): QueueTurn<Status> {
  return { singers: names.map((name) => ({ name })), title, artist: 'Oona Brakespeare', status };
}
