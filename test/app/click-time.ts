import type { Page } from 'puppeteer-core';
import '../../ui/src/window-bridges.ts';
import type { ShowState } from '../../src/domain/show/state.ts';

/** `room`: the displays that have to hear of each click. */
export async function followShow(host: Page, room: readonly Page[]): Promise<void> {
  await host.evaluate(async () => {
    const keep = (show: ShowState) => Object.assign(globalThis, { show });
    keep(await qmr.getState());
    qmr.subscribe(keep);
  });
  for (const page of room) {
    await page.evaluate(() => {
      const { subscribe } = 'qmrQueueDisplay' in globalThis ? qmrQueueDisplay : qmrDisplay;
      subscribe(() => Object.assign(globalThis, { arrivedAt: performance.timeOrigin + performance.now() }));
    });
  }
}

export interface ClickTimes {
  /** Until every window has it. */
  readonly told: number;
  /** Until the host sees it. */
  readonly drawn: number;
}

/**
 * From the click that puts the singer of the next song on hold until all windows know who comes instead. All pages read the
 * same clock of the computer. The host clicks what he sees: the host window has drawn the click before.
 */
export async function clickTimes(host: Page, room: readonly Page[]): Promise<ClickTimes> {
  const { clickedAt, arrivedAt, drawnAt } = await host.evaluate(async () => {
    const now = () => performance.timeOrigin + performance.now();
    const frameDrawn = () =>
      new Promise<number>((resolve) => {
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => resolve(now());
        requestAnimationFrame(() => port2.postMessage(null));
      });
    await new Promise((atRest) => requestIdleCallback(atRest, { timeout: 1_000 }));
    const { requests, stagedRequestId } = (globalThis as unknown as { show: ShowState }).show;
    const singerId = requests.find(({ id }) => id === stagedRequestId)?.singerId ?? '';
    const arrival = Promise.withResolvers<readonly [arrivedAt: number, drawnAt: Promise<number>]>();
    const unsubscribe = qmr.subscribe((state) => {
      if (state.stagedRequestId !== stagedRequestId) arrival.resolve([now(), frameDrawn()]);
    });
    const clickedAt = now();
    await qmr.command({ type: 'holdSinger', singerId });
    const [arrivedAt, drawnAt] = await arrival.promise;
    unsubscribe();
    return { clickedAt, arrivedAt, drawnAt: await drawnAt };
  });
  const arrivals = room.map(async (page) => {
    const shown = await page.waitForFunction(
      (since) => {
        const { arrivedAt } = globalThis as { arrivedAt?: number };
        return arrivedAt !== undefined && arrivedAt > since && arrivedAt;
      },
      {},
      clickedAt,
    );
    return Number(await shown.jsonValue());
  });
  return { told: Math.max(arrivedAt, ...(await Promise.all(arrivals))) - clickedAt, drawn: drawnAt - clickedAt };
}

export const clickTime = async (host: Page, room: readonly Page[]): Promise<number> =>
  (await clickTimes(host, room)).told;
