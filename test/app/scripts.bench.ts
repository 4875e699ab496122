/*
 * Measures how much scripts that read over the local control interface slow the application down
 * with a very large show. It first times how long the main process keeps a tiny question waiting,
 * at rest and during single large requests. Then it compares click times with and without two
 * scripts that read without a break. The host window has to follow the show before clicks are
 * timed.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import '../../ui/src/window-bridges.ts';
import type { Report } from '../../tools/bench.ts';
import { type AskControl, controlClient } from '../fixtures/control-client.ts';
import { largeShow } from '../fixtures/large-show.ts';
import { median } from '../fixtures/median.ts';
import { clickTime, followShow } from './click-time.ts';
import { prepareLargeNight } from './large-night.ts';
import { SETTLED_AFTER_MS, startApp } from './start-app.ts';

const CLICKS = 15;
const ROUNDS = 3;

/** One script reads the whole library page by page, another one the queue, both as fast as the answers come. */
export default async function (report: Report): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-scripts-'));
  const state = { ...largeShow(), nextStartAtMs: 1 };
  prepareLargeNight(profile, { state, seconds: 2, settings: { localControlEnabled: true } });
  const app = await startApp({ profile, screens: [{ width: 1920, height: 1080 }] });
  try {
    const { host } = app;
    const room = [await app.display()];
    await followShow(host, room);
    const clicks = async () => {
      const times: number[] = [];
      for (let click = 0; click < CLICKS; click += 1) times.push(await clickTime(host, room));
      return median(times);
    };
    await wait(SETTLED_AFTER_MS);
    // A warm-up whose times are dropped, so the first slow clicks don't count.
    await clicks();
    const ask = controlClient(profile);
    // Two seconds without a script give the value that the holds are compared with.
    const quietHold = await longestWait(host, () => wait(2_000));
    const firstHold = await longestWait(host, () => ask('library?limit=100'));
    report(
      'the main loop is held at most, the first page of 50,000 songs',
      firstHold,
      'ms',
      `${quietHold.toFixed(0)} ms without`,
    );
    const stateHold = await longestWait(host, () => ask('state'));
    const writing = performance.now();
    // Written in this process, merely to show what the whole text would cost.
    JSON.stringify(state);
    report(
      'the main loop is held at most, a show that is too large to send',
      stateHold,
      'ms',
      `written whole: ${(performance.now() - writing).toFixed(0)} ms`,
    );

    const quiet: number[] = [];
    const busy: number[] = [];
    // Quiet and busy turns alternate, so a slow drift of the machine touches both. Each turn gives
    // a median, and the report takes the median of the three.
    for (let round = 0; round < ROUNDS; round += 1) {
      quiet.push(await clicks());
      const end = new AbortController();
      const scripts = [readLibrary(ask, end.signal), readQueue(ask, end.signal)];
      // Lets the scripts get going before the clicks are timed.
      await wait(500);
      busy.push(await clicks());
      end.abort();
      // Waits for the last answers, or they would run into the next quiet turn.
      await Promise.all(scripts);
    }
    report(
      'a click reaches all windows while two scripts read',
      median(busy),
      'ms',
      `${median(quiet).toFixed(1)} ms without`,
    );
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}

async function readLibrary(ask: AskControl, signal: AbortSignal): Promise<void> {
  let cursor = '';
  while (!signal.aborted) {
    const { body } = await ask(`library?limit=100${cursor}`);
    const next = body.result?.nextCursor;
    // After the last page there is no cursor, and the reading begins again at the first.
    cursor = next ? `&cursor=${next}` : '';
  }
}

async function readQueue(ask: AskControl, signal: AbortSignal): Promise<void> {
  while (!signal.aborted) await ask('queue');
}

/** How long the main process needs at most for the smallest question, until `work` is done. */
async function longestWait(host: Page, work: () => Promise<unknown>): Promise<number> {
  // The handle points to an object that lives on in the window. The loop inside isn't awaited, or
  // this call would wait for it forever. It asks one question at a time: answers after 2, 90 and 3
  // ms leave 90.
  const asking = await host.evaluateHandle(() => {
    const state = { longest: 0, isOver: false };
    void (async () => {
      while (!state.isOver) {
        const start = performance.now();
        await qmr.getAppVersion();
        state.longest = Math.max(state.longest, performance.now() - start);
      }
    })();
    return state;
  });
  await work();
  return asking.evaluate((state) => {
    // Ends the loop in the window, which would otherwise disturb the next measurement.
    state.isOver = true;
    return state.longest;
  });
}
