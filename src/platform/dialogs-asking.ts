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

/** The dialogs that belong to windows. */
export interface WindowDialogs {
  /** As `askUser`; null also when it is cancelled. */
  ask(window: AppWindow, kind: string, question: unknown): Promise<unknown>;
  /** For good: whatever wants to ask later hears at once that the user gave up. */
  cancelAll(): void;
}

export function createWindowDialogs(layer: SystemLayer): WindowDialogs {
  const open = new Map<PromiseWithResolvers<null>, AppWindow>();
  let areCancelled = false;
  return {
    async ask(window, kind, question) {
      if (areCancelled) return null;
      const cancellation = Promise.withResolvers<null>();
      open.set(cancellation, window);
      try {
        return await Promise.race([askUser(layer, window, kind, question), cancellation.promise]);
      } finally {
        open.delete(cancellation);
      }
    },
    cancelAll() {
      areCancelled = true;
      for (const [cancellation, window] of open) {
        layer.tell(window, 'boxes:close', null);
        cancellation.resolve(null);
      }
    },
  };
}
