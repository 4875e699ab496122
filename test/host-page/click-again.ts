import type { Page } from 'puppeteer-core';

/** The second click of a double-click, for what happens between the two. */
export async function clickAgain(page: Page, x: number, y: number): Promise<void> {
  const session = await page.createCDPSession();
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    await session.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 2 });
  }
  await session.detach();
}
