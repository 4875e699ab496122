import type { Page } from 'puppeteer-core';

/**
 * On a busy computer a hasty hand would come too late. From now on the page reads that everything follows at once, but for
 * the pauses that the hand makes.
 */
export async function takeHandClock(page: Page): Promise<{ pause(): Promise<void> }> {
  await page.evaluate(() => {
    const pauses: number[] = [];
    const real = Object.getOwnPropertyDescriptor(Event.prototype, 'timeStamp');
    Object.defineProperty(Event.prototype, 'timeStamp', {
      get() {
        const at: number = real?.get?.call(this);
        return at / 1000 + 500 * pauses.filter((pause) => pause < at).length;
      },
    });
    Object.assign(globalThis, { pauseHand: () => pauses.push(performance.now()) });
  });
  return {
    async pause() {
      await page.evaluate('pauseHand()');
    },
  };
}
