/*
 * Measures what guests' phones cost the host while a song plays in the real application. The
 * default function prepares a large show, opens the room and hands the invitation link to two
 * measurements that run one after the other. benchHarm alternates quiet and disturbed stretches
 * and compares their medians; benchNight compares the main loop's share of time without and with
 * 200 phones. Both start phones.ts as a separate program, which prints one line when its phones
 * have joined and a second with its report.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import '../../ui/src/window-bridges.ts';
import type { Report } from '../../tools/bench.ts';
import { largeShow } from '../fixtures/large-show.ts';
import { median } from '../fixtures/median.ts';
import { makeCertificateFor } from '../fixtures/own-certificate.ts';
import { isInVenue, runOnPhone, VENUE_ADDRESS } from '../fixtures/private-network.ts';
import { clickTime, followShow } from './click-time.ts';
import { click, find } from './hands.ts';
import { prepareLargeNight } from './large-night.ts';
import { mainLoopShare } from './main-loop-share.ts';
import type { PhonesAtWork, PhonesReport } from './phones.ts';
import { startApp } from './start-app.ts';
import { prepareRoom } from './venue-night.ts';

/**
 * Of each kind: three quiet and three harmed stretches with ten turns each give 30 samples for
 * each median.
 */
const STRETCHES = 3;
const TURNS = 10;
const SONG_BYTES = 2 ** 20;

export const onlyWhenNamed = true;

/**
 * What guests' phones, and one that means harm, take from the host and from the song that plays. In a show of 50,000 songs.
 */
export default async function (report: Report): Promise<void> {
  // Nothing has been created yet that the early return would have to remove.
  if (!isInVenue('phones')) return;
  const profile = mkdtempSync(join(tmpdir(), 'melvane-phones-'));
  const certificate = makeCertificateFor(`IP:${VENUE_ADDRESS}`, 2);
  prepareLargeNight(profile, { state: { ...largeShow(), nextStartAtMs: 1 }, seconds: 600, settings: {} });
  // Node reads NODE_EXTRA_CA_CERTS once, when a process starts, so the certificate must exist
  // before the application does.
  const app = await startApp({
    profile,
    screens: [
      { width: 1440, height: 900 },
      { width: 1920, height: 1080 },
    ],
    environment: { NODE_EXTRA_CA_CERTS: certificate.path },
  });
  try {
    await prepareRoom(app.host, VENUE_ADDRESS, certificate);
    await click(app.host, 'Open Room', 'button');
    await find(app.host, 'Copy Link', 'button');
    const { invitation } = await app.host.evaluate(() => qmr.remote.status());
    const link = invitation?.link ?? '';
    await app.host.evaluate(() => qmr.playPause());
    const display = await app.display();
    await display.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 1);
    await followShow(app.host, [display]);
    await benchHarm(report, app.host, display, link);
    // The room takes 200 guests.
    await app.host.evaluate(async () => {
      // Each of the three harmed stretches let one guest join. With them, the 200 phones of
      // benchNight would make 203.
      for (const { singerId } of (await qmr.remote.status()).guests) await qmr.remote.revokeGuest(singerId);
    });
    await benchNight(report, app.processId, link);
  } finally {
    // The application ends first, so that it no longer uses the profile when that is deleted.
    await app.quit();
    certificate.remove();
    rmSync(profile, { recursive: true, force: true });
  }
}

interface Times {
  readonly clicks: number[];
  readonly songs: number[];
}

/** A phone that keeps opening connections, beside a guest who never stops sending commands. */
async function benchHarm(report: Report, host: Page, display: Page, link: string): Promise<void> {
  const [quiet, harmed] = [0, 1].map((): Times => ({ clicks: [], songs: [] })) as [Times, Times];
  // Stretches 0, 2 and 4 are quiet, 1, 3 and 5 harmed. Taking turns spreads a slow change of the
  // machine over both kinds.
  for (let stretch = 0; stretch < 2 * STRETCHES; stretch += 1) {
    const isHarmed = stretch % 2 === 1;
    const end = isHarmed ? await harm(link, stretch) : () => {};
    const { clicks, songs } = isHarmed ? harmed : quiet;
    for (let turn = 0; turn < TURNS; turn += 1) {
      clicks.push(await clickTime(host, [display]));
      songs.push(await songTime(display));
    }
    end();
  }
  // Reports how many times longer it takes: medians of 40 ms alone and 50 ms beside the phones
  // give 1.25 ×.
  const compare = (name: string, [alone, beside]: readonly [readonly number[], readonly number[]]) => {
    const [before, after] = [median(alone), median(beside)];
    report(
      `${name} while phones harass the room`,
      after / before,
      '×',
      `${after.toFixed(0)} ms, without ${before.toFixed(0)} ms`,
    );
  };
  compare('a click reaches all windows', [quiet.clicks, harmed.clicks]);
  compare('1 MB of the song that plays', [quiet.songs, harmed.songs]);
}

/**
 * Returns once the guest has joined; the function it resolves to ends both programs. Stretches 1,
 * 3 and 5 use the addresses 3, 5 and 7, below those of benchNight, which begin at 20. The 600
 * seconds are only an upper limit.
 */
async function harm(link: string, stretch: number): Promise<() => void> {
  const guest = await startPhones({
    link,
    firstAddress: 2 + stretch,
    phones: 1,
    refreshMs: null,
    command: 'availability',
    commandMs: 500,
    seconds: 600,
  });
  // The processor of a phone isn't the host's.
  const opener = runOnPhone('nice', 'openssl', 's_time', '-connect', new URL(link).host, '-new', '-time', '600');
  return () => {
    guest.end();
    opener.kill();
  };
}

function songTime(display: Page): Promise<number> {
  return display.evaluate(async (bytes) => {
    const start = performance.now();
    // Both ends of a range count: 0 to 1048575 are 1048576 bytes. An answer with the whole song
    // would have another length and throw as well.
    const part = await fetch(document.querySelector('video')?.src ?? '', {
      headers: { Range: `bytes=0-${bytes - 1}` },
    });
    if ((await part.arrayBuffer()).byteLength !== bytes) throw new Error('The song is too short.');
    return performance.now() - start;
  }, SONG_BYTES);
}

async function benchNight(report: Report, processId: number, link: string): Promise<void> {
  // Taken before any of the 200 phones starts, as the base that is subtracted below.
  const without = await mainLoopShare(processId, wait(20_000));
  // They take the addresses 20 to 219. The command falls to one phone after another, every two
  // seconds for all of them together, so 60 seconds bring about 30 requests.
  const { done } = await startPhones({
    link,
    firstAddress: 20,
    phones: 200,
    refreshMs: 15_000,
    command: 'request',
    commandMs: 2_000,
    seconds: 60,
  });
  // Joining isn't measured: startPhones has waited for it, and the measurement lasts until the
  // report arrives.
  const withPhones = await mainLoopShare(processId, done);
  const { answers, refused } = await done;
  const sorted = answers.toSorted((one, other) => one - other);
  // With 1000 answers this is index 950, so 950 of them were at least as fast. Without answers it
  // is 0.
  const slow = sorted[Math.floor(sorted.length * 0.95)] ?? 0;
  report('of the main loop for 200 phones at work', withPhones - without, '%', `${without.toFixed(1)} % without`);
  report(
    '95 % of their answers come within',
    slow,
    'ms',
    `${answers.length} answers, half of them within ${median(answers).toFixed(0)} ms; ${refused} wishes refused`,
  );
}

/** They have joined when it returns. */
async function startPhones(work: PhonesAtWork) {
  const program = runOnPhone(process.execPath, join(import.meta.dirname, 'phones.ts'), JSON.stringify(work));
  if (!program.stdout) throw new Error('The phones say nothing.');
  program.stderr?.pipe(process.stderr);
  const lines = createInterface(program.stdout);
  await once(lines, 'line');
  // Listens before the caller gets control, since readline doesn't keep a line that nobody listens
  // for.
  const done = once(lines, 'line').then(([line]): PhonesReport => JSON.parse(line));
  return { done, end: () => void program.kill() };
}
