/*
 * Carries questions and news both ways between the program and the layers in its windows. What
 * comes in goes by its kind to the one handler in a map that all windows of the desk share. What
 * goes out takes the wire that `layerOf` gives at that moment, so none is kept here.
 */
import { reportFault } from './faults.ts';
import type { AppWindow } from './platform.ts';
import type { SystemLayer } from './system-layer.ts';
import type { Wire } from './wire.ts';

export interface SystemDesk extends SystemLayer {
  answer(window: AppWindow, kind: string, values: readonly unknown[]): Promise<unknown>;
  hear(window: AppWindow, kind: string, values: readonly unknown[]): void;
}

/** `layerOf` gives the way to the layer of a window; null while the window has no page. */
export function createSystemDesk(layerOf: (window: AppWindow) => Wire | null): SystemDesk {
  const handlers = new Map<string, (window: AppWindow, value: unknown) => unknown>();
  const answer = async (window: AppWindow, kind: string, [value]: readonly unknown[]) => {
    const handler = handlers.get(kind);
    if (!handler) throw new Error(`Nobody handles "${kind}" of the system layer.`);
    return handler(window, value);
  };
  return {
    async answer(...question) {
      try {
        // Without `await` a rejection would slip past the `catch` and go unreported.
        return await answer(...question);
      } catch (error) {
        // The layer can't tell anybody: its console is the browser's, which nobody sees.
        reportFault(error);
        throw error;
      }
    },
    hear(window, kind, values) {
      // Nobody waits for this answer, so a missing or failing handler ends in the report, not in
      // an unhandled rejection.
      answer(window, kind, values).catch(reportFault);
    },
    async ask(window, kind, question) {
      const layer = layerOf(window);
      if (!layer) throw new Error('The window has no page.');
      return layer.ask(kind, [question]);
    },
    tell(window, kind, value) {
      // Without a page the news is dropped, where `ask` would reject.
      layerOf(window)?.tell(kind, [value]);
    },
    handle(kind, handler) {
      if (handlers.has(kind)) throw new Error(`"${kind}" has a handler already.`);
      handlers.set(kind, handler);
    },
  };
}
