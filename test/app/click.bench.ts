/*
 * Measures how fast a change of the show reaches the windows when the library is large. Each run
 * writes a profile through the store, starts the application on it, and lets the pages note
 * arrivals before the first click. It clicks one round right after the start and another once the
 * application has settled. The same state then goes through a plain copy, write and parse, as a
 * figure to compare with.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as wait } from 'node:timers/promises';
import { crc32, deflateSync } from 'node:zlib';
import type { Page } from 'puppeteer-core';
import '../../ui/src/window-bridges.ts';
import { DEFAULT_SETTINGS } from '../../src/domain/settings/default-settings.ts';
import type { ShowState } from '../../src/domain/show/state.ts';
import { Store } from '../../src/main/store/store.ts';
import type { Report } from '../../tools/bench.ts';
import { largeShow } from '../fixtures/large-show.ts';
import { median } from '../fixtures/median.ts';
import { type ClickTimes, clickTimes, followShow } from './click-time.ts';
import { click } from './hands.ts';
import { SETTLED_AFTER_MS, type StartedApp, startApp } from './start-app.ts';

const CLICKS = 15;

/**
 * The singer of the next song is put on hold: the next one is staged in its place. From the click until the host window
 * and the singer display have it; with a logo also the queue display, and then the whole queue stands on both screens of
 * the room.
 */
export default async function (report: Report): Promise<void> {
  // The runs follow each other, so two applications never compete for the computer.
  await benchClicks(report, null);
  await benchClicks(report, noisePicture());
}

/**
 * Without a logo the room is the singer display alone; with one, the queue display is opened too
 * and the queue is shown between songs.
 */
async function benchClicks(report: Report, logo: Buffer | null): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-click-'));
  const state = { ...largeShow(), nextStartAtMs: 1 };
  // The database, the settings and the logo must lie in the profile before the application starts
  // and reads them.
  writeProfile(profile, state, logo !== null);
  if (logo) writeFileSync(join(profile, 'singer-display-logo'), logo);
  const app = await startApp({ profile, screens: [{ width: 1920, height: 1080 }] });
  try {
    const room = [await app.display(), ...(logo ? [await openQueueDisplay(app)] : [])];
    // Must come before the clicks: it keeps the show and the arrival times on the pages, where the
    // clicks look for them.
    await followShow(app.host, room);
    const clicks = async () => {
      const times: ClickTimes[] = [];
      // One after another, because each click holds the singer of the request that is staged at
      // that moment, and waits until another is staged.
      for (let click = 0; click < CLICKS; click += 1) times.push(await clickTimes(app.host, room));
      return times;
    };
    // Of this round only the first time is reported. The other fourteen clicks are made but not
    // counted.
    const [first] = await clicks();
    await wait(SETTLED_AFTER_MS);
    const times = await clicks();
    const size = `50,000 songs${logo ? `, the queue on two screens, a logo of ${(logo.length / 2 ** 20).toFixed(1)} MB` : ''}`;
    report(`the first click after the start reaches all windows, ${size}`, first?.told ?? 0, 'ms', null);
    // The median keeps a single slow click from deciding the figure. The plain way writes to a
    // database of its own, so it doesn't touch the one that the running application has open.
    report(
      `a click reaches all windows once the start has settled, ${size}`,
      median(times.map(({ told }) => told)),
      'ms',
      `copied, written and sent whole: ${plainWay(profile, state).toFixed(0)} ms`,
    );
    report(`and the host sees it, ${size}`, median(times.map(({ drawn }) => drawn)), 'ms', null);
  } finally {
    // The application has to be gone before its profile is deleted, also when a measurement
    // throws.
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}

/**
 * Goes through the menu as a host would, each item opening the next. It returns only when the list
 * has an entry, so drawing the first queue isn't part of a measurement.
 */
async function openQueueDisplay(app: StartedApp): Promise<Page> {
  for (const item of ['Window', 'Queue Display', 'Open Queue Display']) await click(app.host, item, 'menuitem');
  const page = await app.queueDisplay();
  await page.waitForSelector('ol li');
  return page;
}

/**
 * All versions share one tiny file that is no real video. That is enough, because the clicks only
 * change the queue and play nothing.
 */
function writeProfile(profile: string, state: ShowState, showQueueBetweenSongs: boolean): void {
  const song = join(profile, 'song.mp4');
  writeFileSync(song, 'a song');
  const store = new Store(join(profile, 'show.sqlite'));
  store.save(
    state,
    state.versions.map(({ id }) => ({ id, path: song, fingerprint: '0'.repeat(64) })),
  );
  store.close();
  writeFileSync(
    join(profile, 'settings.json'),
    JSON.stringify({ ...DEFAULT_SETTINGS, hostSetupPending: false, showQueueBetweenSongs }),
  );
}

/** What the same click costs that copies the show, writes it twice as text, and hands the text to each window. */
function plainWay(profile: string, state: ShowState): number {
  // Opening the database and creating the table stay outside the measured time. Both writes go to
  // the row with id 1, so the second replaces the first.
  const db = new DatabaseSync(join(profile, 'plain.sqlite'));
  db.exec('PRAGMA journal_mode = WAL; CREATE TABLE show (id INTEGER PRIMARY KEY, value TEXT NOT NULL)');
  const write = db.prepare('INSERT OR REPLACE INTO show VALUES (1, ?)');
  const started = performance.now();
  const text = JSON.stringify(structuredClone(state));
  write.run(text);
  write.run(JSON.stringify(structuredClone(state)));
  JSON.parse(text);
  const time = performance.now() - started;
  db.close();
  return time;
}

/** A PNG image near the largest size that a logo may have. */
function noisePicture(): Buffer {
  const [width, height] = [800, 860];
  // A chunk is the length, the type, the data and a checksum. The length counts the data alone,
  // while the checksum covers the type and the data.
  const chunk = (type: string, data: Buffer) => {
    const body = Buffer.concat([Buffer.from(type), data]);
    const [length, check] = [Buffer.alloc(4), Buffer.alloc(4)];
    length.writeUInt32BE(data.length);
    check.writeUInt32BE(crc32(body));
    return Buffer.concat([length, body, check]);
  };
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 2, 0, 0, 0]);
  // Width and height take four bytes each at the start of the header, with the high byte first.
  header.writeUInt32BE(width, 0);
  header.writeUInt32BE(height, 4);
  // Each row begins with the number of its filter.
  const rows = Array.from({ length: height }, () => Buffer.concat([Buffer.alloc(1), randomBytes(width * 3)]));
  // Level 0 stores the rows without compressing them, so the size is known beforehand: 860 rows of
  // 1 + 800 × 3 = 2,401 bytes make 2,064,860 bytes, reported as 2.0 MB.
  return Buffer.concat([
    Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(rows), { level: 0 })),
    chunk('IEND', Buffer.alloc(0)),
  ]);
}
