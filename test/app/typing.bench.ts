/*
 * Measures what share of the main process's loop is taken up while the host types in the search
 * field, in a profile prepared with a large show. Once the start has settled, it takes the share
 * over three quiet seconds, then the share while all the words are typed, and reports the second
 * with the first beside it.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Report } from '../../tools/bench.ts';
import { largeShow } from '../fixtures/large-show.ts';
import { prepareLargeNight } from './large-night.ts';
import { mainLoopShare } from './main-loop-share.ts';
import { SETTLED_AFTER_MS, startApp } from './start-app.ts';

const WORDS = ['midnight', 'broken', 'golden', 'paper', 'letters', 'tonight'];
const BETWEEN_KEYS_MS = 120;

/** What the main process has to do while the host looks for one song after the other. */
export default async function (report: Report): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-typing-'));
  prepareLargeNight(profile, { state: largeShow(), seconds: 2, settings: {} });
  const app = await startApp({ profile, screens: [{ width: 1440, height: 900 }] });
  try {
    const { host, processId } = app;
    const field = await host.waitForSelector('nav input[type=search]');
    await wait(SETTLED_AFTER_MS);
    const without = await mainLoopShare(processId, wait(3_000));
    const type = async () => {
      for (const word of WORDS) {
        // Three clicks select what the last word left in the field, so that the next word replaces
        // it.
        await field?.click({ count: 3 });
        await field?.type(word, { delay: BETWEEN_KEYS_MS });
        await wait(500);
      }
    };
    const typing = await mainLoopShare(processId, type());
    report('of the main loop while the host types, 50,000 songs', typing, '%', `${without.toFixed(1)} % without`);
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}
