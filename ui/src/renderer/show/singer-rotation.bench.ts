/*
 * Measures in a real page with the large show how long two acts in the rotation take to be drawn.
 * The same wait is also timed with nothing done, and goes into each report as the part that isn't
 * due to the act.
 */
import { openHostPage } from '../../../../test/host-page/open-host-page.ts';
import type { Report } from '../../../../tools/bench.ts';

const TIMES = 15;

/** Milliseconds from the act to the next picture, the middle one of some; they hold the wait for the picture itself. */
export default async function (report: Report): Promise<void> {
  const { page, close } = await openHostPage({ show: 'large', settings: {}, width: 1440, height: 900 });
  try {
    // "Move down" needs a chosen turn to move.
    await page.click('aside [data-row="1"]');
    // The function runs inside the page and can't see this module's constants, so the count is
    // handed over as an argument.
    const { idle, ...drawn } = await page.evaluate(async (times) => {
      const buttonOf = (text: string) =>
        [...document.querySelectorAll('button')].find((button) => button.textContent === text);
      const untilDrawn = async (act: () => void) => {
        const all: number[] = [];
        for (let time = 0; time < times; time += 1) {
          const start = performance.now();
          act();
          // A frame callback runs before the picture is painted; the timeout set within it comes
          // after that.
          await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
          all.push(performance.now() - start);
        }
        // Of 15 sorted times, `15 >> 1` is 7: the eighth, with seven on either side, so a single
        // slow run doesn't count.
        return all.sort((one, other) => one - other)[times >> 1] ?? 0;
      };
      const list = document.querySelector('aside [role=listbox]')?.parentElement;
      return {
        idle: await untilDrawn(() => {}),
        'a turn is moved by a click': await untilDrawn(() => buttonOf('Move down')?.click()),
        'the rotation is scrolled by a page': await untilDrawn(() => list?.scrollBy(0, 700)),
      };
    }, TIMES);
    for (const [name, value] of Object.entries(drawn)) {
      report(`${name}, 1,500 waiting and 50,000 songs`, value, 'ms', `nothing done: ${idle.toFixed(1)} ms`);
    }
  } finally {
    await close();
  }
}
