/*
 * Takes two times on one large host page: from the ready mark to the first contentful paint, and
 * from a pushed change of the show to its drawing. For the second, commands run one after another,
 * each waiting for its frame, and the median is reported. The page is closed even if a measurement
 * throws.
 */
import { openHostPage } from '../../../test/host-page/open-host-page.ts';
import type { Report } from '../../../tools/bench.ts';

const CLICKS = 30;

export default async function (report: Report): Promise<void> {
  const { page, close } = await openHostPage({ show: 'large', settings: {}, width: 1440, height: 900 });
  try {
    const firstPaint = await page.evaluate(
      () =>
        new Promise<number>((resolve) => {
          const start = performance.getEntriesByName('stand-in-ready')[0]?.startTime ?? 0;
          // `buffered` also delivers a paint that happened before this observer existed.
          new PerformanceObserver((list) => {
            const painted = list.getEntriesByName('first-contentful-paint')[0];
            if (painted) resolve(painted.startTime - start);
          }).observe({ type: 'paint', buffered: true });
        }),
    );
    report('first paint of the host window, 50,000 songs', firstPaint, 'ms', null);

    const times = await page.evaluate(async (clicks) => {
      const { singers } = await qmr.getState();
      const drawn: number[] = [];
      for (const { id: singerId } of singers.slice(0, clicks)) {
        // Subscribed before the command goes out, or a push that arrives while the command runs
        // would be missed.
        const taken = new Promise<number>((resolve) => {
          const end = qmr.subscribe(() => {
            end();
            const start = performance.now();
            // A frame callback runs before the paint and the timeout set in it later, so the
            // drawing is included.
            requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)));
          });
        });
        await qmr.command({ type: 'holdSinger', singerId });
        drawn.push(await taken);
      }
      return drawn.sort((one, other) => one - other);
    }, CLICKS);
    report('a changed show is drawn in the host window, 5,000 requests', times[CLICKS / 2] ?? 0, 'ms', null);
  } finally {
    await close();
  }
}
