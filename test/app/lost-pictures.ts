import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';

const STRETCH_MS = 8000;
const STRETCHES = 6;

export interface LostPictures {
  readonly alone: number;
  readonly beside: number;
}

/** How many percent of the song's pictures are lost in stretches alone, and in turn beside what `begin` begins. */
export async function lostPictures(display: Page, begin: () => Promise<() => Promise<void>>): Promise<LostPictures> {
  const lost = { alone: 0, beside: 0 };
  for (let stretch = 0; stretch < STRETCHES; stretch += 1) {
    const isBeside = stretch % 2 === 1;
    const end = isBeside ? await begin() : null;
    lost[isBeside ? 'beside' : 'alone'] += await lostInStretch(display);
    await end?.();
  }
  const percent = (shares: number) => (shares / (STRETCHES / 2)) * 100;
  return { alone: percent(lost.alone), beside: percent(lost.beside) };
}

async function lostInStretch(display: Page): Promise<number> {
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
