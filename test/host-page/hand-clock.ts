import type { Page } from 'puppeteer-core';

/**
 * On a busy computer a hasty hand would come too late. From now on the page reads that everything follows at once, but for
 * the pauses that the hand makes. Half a pause is too short to have seen what the last press did.
 */
export async function takeHandClock(page: Page): Promise<{ pause(length?: number): Promise<void> }> {
  await page.evaluate(() => {
    // Than whatever the page has done by itself: it has long been seen.
    const LATER = 1e9;
    const pauses: { readonly at: number; readonly length: number }[] = [];
    const real = Object.getOwnPropertyDescriptor(Event.prototype, 'timeStamp');
    Object.defineProperty(Event.prototype, 'timeStamp', {
      get() {
        const at: number = real?.get?.call(this);
        const rested = pauses.filter((pause) => pause.at < at).reduce((sum, { length }) => sum + length, 0);
        return LATER + at / 1000 + 500 * rested;
      },
    });
    Object.assign(globalThis, { pauseHand: (length: number) => pauses.push({ at: performance.now(), length }) });
  });
  return {
    async pause(length = 1) {
      await page.evaluate(`pauseHand(${length})`);
    },
  };
}
