import { reportFault } from './faults.ts';
import type { AppWindow } from './platform.ts';
import type { SystemLayer } from './system-layer.ts';

/** What the user answers. Null when the window or its page goes away first: that closes the box without an answer. */
export async function askUser(
  layer: SystemLayer,
  window: AppWindow,
  kind: string,
  question: unknown,
): Promise<unknown> {
  try {
    return await layer.ask(window, kind, question);
  } catch (error) {
    if (window.alive) reportFault(error);
    return null;
  }
}
