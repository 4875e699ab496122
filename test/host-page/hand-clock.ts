import type { Page } from 'puppeteer-core';

/**
 * On a busy computer a hasty hand would come too late. From now on the page reads that everything happens at once, until
 * the hand pauses.
 */
export async function takeHandClock(page: Page): Promise<{ pause(): Promise<void> }> {
  await page.evaluate(() => {
    const clock = { now: performance.now() };
    Object.assign(globalThis, { handClock: clock });
    Object.defineProperty(Event.prototype, 'timeStamp', { get: () => clock.now });
  });
  return {
    async pause() {
      await page.evaluate('handClock.now += 500');
    },
  };
}
