/*
 * Plays thirty songs of four generated noise parts, one after another, in a real display page and
 * measures it from outside. Each song gets a generation of its own, so its timeline events can't
 * be taken for those of the song before. Once it moves and is heard, the page's memory is read,
 * and an empty state takes the song away before the next one. The delays and sizes gathered on the
 * way become two figures at the end.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Browser } from 'puppeteer-core';
import type { DisplayStems } from '../../../../src/bridges/display-state.ts';
import { displayState, openDisplayPages, playing } from '../../../../test/display-page/open-display-pages.ts';
import { startSoundServer } from '../../../../test/fixtures/sound-server.ts';
import type { Report } from '../../../../tools/bench.ts';

const SONGS = 30;
const STEMS = ['a', 'b', 'c', 'd'];
const SECONDS = 240;
const HEARD = 0.02;

export const onlyWhenNamed = true;

/** A night of songs in parts: how soon each is heard, and what the display's page keeps of them. Linux only. */
export default async function (report: Report): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'melvane-stems-'));
  for (const id of STEMS) {
    const noise = `anoisesrc=d=${SECONDS}:c=pink:a=0.2:r=44100`;
    const vorbis = ['-ac', '2', '-c:a', 'libvorbis', '-q:a', '4'];
    execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', noise, ...vorbis, join(folder, `${id}.ogg`)]);
  }
  const sound = await startSoundServer();
  sound.plugIn('room');
  const pages = await openDisplayPages(folder, false);
  try {
    const { page, show } = await pages.open();
    // The base playback has one `src`. A song in parts names its files in `stems` instead.
    const { src: _, ...performance } = playing({});
    const sizes: number[] = [];
    const delays: number[] = [];
    for (let song = 0; song < SONGS; song += 1) {
      const playback: DisplayStems = {
        ...performance,
        generation: `song ${song}`,
        kind: 'stems',
        stems: STEMS.map((id) => ({ src: `qmr-media://stem/${id}`, volume: 1 })),
        lyrics: { durationSeconds: SECONDS, bounds: { x: 0, y: 0, width: 640, height: 360 }, pages: [], countIns: [] },
        backdrop: null,
      };
      const begun = Date.now();
      await show(displayState({ playback }));
      await page.waitForFunction(
        (generation) =>
          standIn.sent.some(([, event]) => {
            const { type, generation: own, position } = Object(event);
            return type === 'timeline' && own === generation && position > 0;
          }),
        { polling: 10 },
        playback.generation,
      );
      delays.push(Date.now() - begun);
      // The delay is taken already. The song must also be heard at the output before its memory
      // counts.
      while ((await sound.loudness('room')) < HEARD);
      await wait(1000);
      sizes.push(await largestPage(pages.browser));
      await show(displayState({}));
    }
    const [first = 0] = sizes;
    // The first song's delay is left out here, while its memory is the base for the growth below.
    report('until a song of four parts goes on', Math.max(...delays.slice(1)), 'ms', `slowest of ${SONGS}`);
    report(
      `more in the display’s page after ${SONGS} songs`,
      (sizes.at(-1) ?? 0) - first,
      'MB',
      `${first} MB with one`,
    );
  } finally {
    await pages.close();
    await sound.close();
    rmSync(folder, { recursive: true });
  }
}

/** In megabytes. */
async function largestPage(browser: Browser): Promise<number> {
  const session = await browser.target().createCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  await session.detach();
  // The kernel gives `VmRSS` in kilobytes: 204800 becomes 200 MB. With several renderers the
  // largest counts, and a status without that entry would turn the result into NaN.
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(({ id }) => Number(/^VmRSS:\s+(\d+)/m.exec(readFileSync(`/proc/${id}/status`, 'utf8'))?.[1]));
  return Math.round(Math.max(...sizes) / 1024);
}
