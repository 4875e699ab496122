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

/**
 * From the click that puts the singer of the next song on hold until all windows show who comes instead. All pages read the
 * same clock of the computer.
 */
export async function clickTime(host: Page, room: readonly Page[]): Promise<number> {
  const { clickedAt, arrivedAt } = await host.evaluate(async () => {
    const now = () => performance.timeOrigin + performance.now();
    const { requests, stagedRequestId } = (globalThis as unknown as { show: ShowState }).show;
    const singerId = requests.find(({ id }) => id === stagedRequestId)?.singerId ?? '';
    const arrival = Promise.withResolvers<number>();
    const unsubscribe = qmr.subscribe((state) => {
      if (state.stagedRequestId !== stagedRequestId) arrival.resolve(now());
    });
    const clickedAt = now();
    await qmr.command({ type: 'holdSinger', singerId });
    const arrivedAt = await arrival.promise;
    unsubscribe();
    return { clickedAt, arrivedAt };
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
  return Math.max(arrivedAt, ...(await Promise.all(arrivals))) - clickedAt;
}
