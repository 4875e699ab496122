/*
 * Compares the start of the whole application, with a small and with a large library, to that of a
 * browser with an empty page. A round measures the browser alone and then both profiles, so that a
 * slow spell of the machine does not fall on one kind only. The browser alone is started from this
 * process, the application as a process of its own. Medians without the first round are reported,
 * as times and as multiples of the browser's.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startBrowser } from '../../src/platform/browser.ts';
import { startPageServer } from '../../src/platform/page-server.ts';
import type { Report } from '../../tools/bench.ts';
import { largeShow } from '../fixtures/large-show.ts';
import { median } from '../fixtures/median.ts';
import { prepareNight } from './karaoke-night.ts';
import { prepareLargeNight } from './large-night.ts';
import { startApp } from './start-app.ts';

/**
 * The rounds that count. The loop runs once more, six times in all.
 */
const STARTS = 5;
const SCREENS = [
  { width: 1920, height: 1080 },
  { width: 1280, height: 720 },
];

/** From the start of the process until the host can use the window, beside what the browser needs for an empty page. */
export default async function (report: Report): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'melvane-start-'));
  const [small, large] = [join(folder, 'small'), join(folder, 'large')];
  prepareNight(small, { songs: [{ id: 'a', seconds: 1 }], requests: [['Ana', 'a']], settings: {} });
  mkdirSync(large);
  prepareLargeNight(large, { state: largeShow(), seconds: 1, settings: {} });
  const alone: number[] = [];
  const libraries = [
    { size: 'one song', profile: small, times: [] as number[] },
    { size: '50,000 songs', profile: large, times: [] as number[] },
  ];
  try {
    // The first of each fills caches.
    for (let start = 0; start <= STARTS; start += 1) {
      alone.push(await browserAlone(join(folder, 'browser')));
      for (const { profile, times } of libraries) times.push(await usableHostWindow(profile));
    }
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 });
  }
  // Drops the first round. Of the five times left the median is the third by size.
  const browser = median(alone.slice(1));
  for (const { size, times } of libraries) {
    const window = median(times.slice(1));
    report(
      `from the start to a usable host window, ${size}`,
      window,
      'ms',
      `the browser alone: ${browser.toFixed(0)} ms`,
    );
    // A window after 900 ms and a browser after 300 ms give 3.
    report('  in times of the browser', window / browser, '×', null);
  }
}

async function browserAlone(browserFolder: string): Promise<number> {
  // Set for this very process, because `startBrowser` runs in it. `startApp` gives its child the
  // same text: "1920x1080,1280x720".
  process.env.MELVANE_TEST_SCREENS = SCREENS.map(({ width, height }) => `${width}x${height}`).join();
  // Started before the clock, so its own start doesn't count.
  const server = await startPageServer(tmpdir());
  const started = performance.now();
  const startPage = { title: 'Alone', background: '#090e18' };
  const browser = await startBrowser({ browserFolder, server, startPage, comingUp() {} });
  // The page may have loaded before this expression arrives, and a listener for `load` would then
  // wait forever. Hence the look at `readyState` first.
  const loaded = `new Promise((done) => document.readyState === 'complete' ? done() : addEventListener('load', done))`;
  await browser.firstPage.send('Runtime.evaluate', { expression: loaded, awaitPromise: true });
  const time = performance.now() - started;
  await browser.close();
  await server.close();
  return time;
}

async function usableHostWindow(profile: string): Promise<number> {
  const started = performance.now();
  // `startApp` returns when the host window is no longer minimised, which is what "usable" means
  // here. It looks every 20 ms, so the time can be late by about that much.
  const { quit } = await startApp({ profile, screens: SCREENS });
  const time = performance.now() - started;
  // Outside the measured time. It waits until the browser has ended, so the next round finds the
  // profile free.
  await quit();
  return time;
}
