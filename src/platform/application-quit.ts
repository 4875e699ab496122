import type { Refusable } from './platform.ts';
import { type Emitter, isRefused } from './signal.ts';

export interface QuitSteps {
  readonly quitRequested: Emitter<Refusable>;
  /** False: a window refused to close. */
  closeWindows(): Promise<boolean>;
  readonly finalNotice: Emitter<Refusable>;
  end(): Promise<void>;
}

/** The order of quitting. The function it gives asks for a quit, and may be called at any time and any number of times. */
export function createQuitOrder(steps: QuitSteps): () => void {
  let stage: 'running' | 'asking' | 'closing' | 'ending' = 'running';
  let askedWhileAsking = false;

  /** A listener that refuses and asks anew at once means it: that new quit follows when this one is off. */
  function mayGoOn(signal: Emitter<Refusable>): boolean {
    stage = 'asking';
    askedWhileAsking = false;
    const refused = isRefused(signal, {});
    if (!refused) return true;
    stage = 'running';
    if (askedWhileAsking) queueMicrotask(quit);
    return false;
  }

  async function closeAndEnd(): Promise<void> {
    stage = 'closing';
    if (!(await steps.closeWindows())) {
      stage = 'running';
      return;
    }
    if (!mayGoOn(steps.finalNotice)) return;
    stage = 'ending';
    await steps.end();
  }

  function quit(): void {
    if (stage === 'asking') askedWhileAsking = true;
    if (stage !== 'running' || !mayGoOn(steps.quitRequested)) return;
    void closeAndEnd();
  }
  return quit;
}
