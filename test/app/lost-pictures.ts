/*
 * Measures how many video frames a display drops, with and without other work going on. Stretches
 * 0, 2 and 4 just wait; 1, 3 and 5 run `work`, so a slow drift of the computer's load touches both
 * figures.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'puppeteer-core';

export const STRETCH_MS = 8000;
const STRETCHES = 6;

export interface LostPictures {
  readonly alone: number;
  readonly beside: number;
}

/** How many percent of the song's pictures are lost in stretches alone, and in turn while the work is done. */
export async function lostPictures(display: Page, work: () => Promise<void>): Promise<LostPictures> {
  const lost = { alone: 0, beside: 0 };
  for (let stretch = 0; stretch < STRETCHES; stretch += 1) {
    const isBeside = stretch % 2 === 1;
    lost[isBeside ? 'beside' : 'alone'] += await lostDuring(display, isBeside ? work : () => wait(STRETCH_MS));
  }
  // Shares of 0.01, 0.02 and 0.03 in the three stretches of a kind add up to 0.06, which gives 2
  // percent.
  const percent = (shares: number) => (shares / (STRETCHES / 2)) * 100;
  return { alone: percent(lost.alone), beside: percent(lost.beside) };
}

async function lostDuring(display: Page, work: () => Promise<void>): Promise<number> {
  const count = () =>
    display.evaluate(() => {
      const { totalVideoFrames = 0, droppedVideoFrames = 0 } =
        document.querySelector('video')?.getVideoPlaybackQuality() ?? {};
      return { totalVideoFrames, droppedVideoFrames };
    });
  const before = await count();
  await work();
  const after = await count();
  return (after.droppedVideoFrames - before.droppedVideoFrames) / (after.totalVideoFrames - before.totalVideoFrames);
}
