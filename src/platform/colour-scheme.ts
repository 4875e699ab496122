/*
 * Asks the page once for the present value, then follows the facts that `factsChanged` reports.
 * Getter and signal share one variable.
 */
import type { DevtoolsSession } from './devtools.ts';
import { reportFault } from './faults.ts';
import type { WindowFacts } from './page-layer.ts';
import type { ColourScheme } from './platform.ts';
import { createSignal, type Signal } from './signal.ts';

/** Whether the system prefers dark colours, as the pages see it. */
export async function watchColourScheme(
  page: DevtoolsSession,
  factsChanged: Signal<WindowFacts>,
): Promise<ColourScheme> {
  const { result } = await page.send('Runtime.evaluate', {
    expression: `matchMedia('(prefers-color-scheme: dark)').matches`,
    returnByValue: true,
  });
  const changed = createSignal<boolean>(reportFault);
  let dark = result.value === true;
  factsChanged.subscribe(({ prefersDark }) => {
    // Facts that repeat the known value emit nothing.
    if (prefersDark === dark) return;
    // Set before the signal goes out, so that a listener reading `prefersDark` already finds the
    // new value.
    dark = prefersDark;
    changed.emit(dark);
  });
  return {
    get prefersDark() {
      return dark;
    },
    changed,
  };
}
