import { type Browser, type BrowserOptions, startBrowser } from './browser.ts';
import { BrowserGone } from './devtools.ts';
import { reportFault } from './faults.ts';
import { type StartPage, startPageAddress } from './page-server.ts';
import type { Rectangle } from './platform.ts';
import { type Target, type Targets, watchTargets } from './targets.ts';

interface BrowserRun extends Browser {
  readonly targets: Targets;
}

export interface RunListeners {
  /** Before anything else happens in a new run. */
  started(browser: Browser): void;
  /** `inOrder`: its last window was closed, or the user quit it. */
  ended(inOrder: boolean): void;
}

/** The browser ends with its last window, and may die. It is started whenever somebody needs it. */
export interface BrowserRuns {
  current(): Promise<Browser>;
  /** An empty window, which may stand elsewhere than it is meant to. */
  openTarget(startPage: StartPage, place: Partial<Rectangle>): Promise<OpenedTarget>;
  close(): Promise<void>;
}

export interface OpenedTarget extends Target, Pick<Browser, 'devtools' | 'giveCookie'> {}

export function createBrowserRuns(options: BrowserOptions, listeners: RunListeners): BrowserRuns {
  let run: Promise<BrowserRun> | null = null;

  const start = async (): Promise<BrowserRun> => {
    const browser = await startBrowser(options);
    const targets = watchTargets(browser);
    listeners.started(browser);
    browser.ended
      .then((inOrder) => {
        run = null;
        listeners.ended(inOrder);
      })
      .catch(reportFault);
    return { ...browser, targets };
  };
  const current = () => {
    if (run) return run;
    const starting = start();
    run = starting;
    starting.catch(() => {
      run = null;
    });
    return starting;
  };

  const close = async () => {
    if (run) await run.then((browser) => browser.close(), reportFault);
  };

  const openTarget: BrowserRuns['openTarget'] = async (startPage, place) => {
    const { devtools, giveCookie, targets, ended } = await current();
    try {
      const target = await targets.open(startPageAddress(startPage), place);
      if (target) return { devtools, giveCookie, ...target };
      // On some systems the browser outlives its last window, and then has none from which another could be opened.
      await close();
    } catch (error) {
      if (!(error instanceof BrowserGone)) throw error;
      await ended;
    }
    return openTarget(startPage, place);
  };

  return { current, openTarget, close };
}
