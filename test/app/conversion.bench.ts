import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';
import '../../ui/src/window-bridges.ts';
import { convertCdg } from '../../src/main/library/lyric-pairs/convert-cdg.ts';
import { cdgDisc, writeTone } from '../../src/main/library/lyric-pairs/pairs.fixture.ts';
import type { Report } from '../../tools/bench.ts';
import { prepareNight } from './karaoke-night.ts';
import { startApp } from './start-app.ts';

const STRETCH_MS = 8000;
const STRETCHES = 6;
const BACKDROP = join(import.meta.dirname, '../../assets/backdrops/qmr-karaoke-v3.mp4');

/** How many pictures of a playing song are lost while a disc is converted, in turn with stretches without it. */
export default async function (report: Report): Promise<void> {
  const profile = mkdtempSync(join(tmpdir(), 'melvane-conversion-'));
  prepareNight(profile, { songs: [{ id: 'a', seconds: 120 }], requests: [['Ana', 'a']], settings: {} });
  const app = await startApp({ profile, screens: [{ width: 1920, height: 1080 }] });
  try {
    const display = await app.display();
    await app.host.evaluate(() => qmr.playPause());
    await display.waitForFunction(() => (document.querySelector('video')?.currentTime ?? 0) > 1);
    const lost = { alone: 0, beside: 0 };
    for (let stretch = 0; stretch < STRETCHES; stretch += 1) {
      const isBeside = stretch % 2 === 1;
      const conversion = isBeside ? startConversion(profile, stretch) : null;
      lost[isBeside ? 'beside' : 'alone'] += await lostPictures(display);
      await conversion?.end();
    }
    const percent = (share: number) => (share / (STRETCHES / 2)) * 100;
    report(
      'pictures lost while a disc is converted',
      percent(lost.beside),
      '%',
      `${percent(lost.alone).toFixed(1)} % without`,
    );
  } finally {
    await app.quit();
    rmSync(profile, { recursive: true, force: true });
  }
}

/** The share of one stretch. */
async function lostPictures(display: Page): Promise<number> {
  const count = () =>
    display.evaluate(() => {
      const { totalVideoFrames = 0, droppedVideoFrames = 0 } =
        document.querySelector('video')?.getVideoPlaybackQuality() ?? {};
      return { totalVideoFrames, droppedVideoFrames };
    });
  const before = await count();
  await wait(STRETCH_MS);
  const after = await count();
  return (after.droppedVideoFrames - before.droppedVideoFrames) / (after.totalVideoFrames - before.totalVideoFrames);
}

function startConversion(folder: string, stretch: number) {
  const [audio, lyrics, output] = ['mp3', 'cdg', 'mp4'].map((end) => join(folder, `disc-${stretch}.${end}`)) as [
    string,
    string,
    string,
  ];
  writeTone(audio, 300);
  writeFileSync(lyrics, cdgDisc(300, [{ at: 0, fill: 0 }]));
  const cancellation = new AbortController();
  const ended = convertCdg({ audio, lyrics, output, backdrop: BACKDROP }, cancellation.signal, () => {}).catch(
    () => {},
  );
  return {
    async end() {
      cancellation.abort();
      await ended;
    },
  };
}
