import type { CDPEvents } from 'puppeteer-core';
import type { OpenedTarget } from './browser-runs.ts';
import { type DevtoolsSession, Gone } from './devtools.ts';
import { reportFault } from './faults.ts';
import type { PageConnection } from './page-connection.ts';
import { PAGE_ORIGIN } from './page-server.ts';
import { watchPage } from './page-watch.ts';
import type { PageWatch, PictureSize } from './platform.ts';
import { silencePage } from './silence.ts';

const LONGEST_LOAD_MS = 20_000;
/** Of a page that has loaded. */
const LONGEST_SILENCE_MS = 5_000;

/** The page may be had all the same: the load was stopped, or it took too long. */
export class LoadUnfinished extends Error {
  override readonly name = 'LoadUnfinished';
}

interface PageSize {
  readonly width: number;
  readonly height: number;
}

/** The page of a window, as the browser shows it. */
export interface WindowPage {
  readonly session: DevtoolsSession;
  /**
   * Fails with `LoadUnfinished`, when the page can't be had, and when it is lost before it has loaded. The size is what
   * the page had last.
   */
  load(address: string, connection: PageConnection, size: PageSize): Promise<void>;
  /** The page's process ended, or the page itself is gone: ends a load that is going on. */
  lose(): void;
  /** Lets the page run and paint at full speed while nobody can see it; else it would go to sleep. */
  setHidden(hidden: boolean): Promise<void>;
  /** Until it is shown the page is laid out for this size, whatever its hidden window has. */
  setHiddenSize(size: PageSize): Promise<void>;
  watch(size: PictureSize): PageWatch;
  setZoom(factor: number): Promise<void>;
  /** Ends every sound that the page makes. */
  silence(): Promise<void>;
  /** Closes the window without asking the page. Fails when it is gone already. */
  close(): Promise<void>;
}

type PageFault = CDPEvents['Runtime.exceptionThrown']['exceptionDetails'];

export interface PageListeners {
  painted(): void;
  /** The user closes the window. False: it stays. */
  mayClose(): boolean;
}

interface Loading {
  readonly loaded: PromiseWithResolvers<void>;
  readonly givenUp: PromiseWithResolvers<never>;
}

export async function attachPage(
  { devtools, giveCookie, targetId, session }: OpenedTarget,
  listeners: PageListeners,
): Promise<WindowPage> {
  const milestones = new Set<string>();
  let loader: string | null = null;
  let shownLoader = '';
  let loading: Loading | null = null;
  let scripts: DevtoolsSession | null = null;
  let lost = false;
  let hiddenSize: PageSize | null = null;
  let zoom = 1;

  /** A milestone may arrive before the browser has told which load it belongs to. */
  const checkMilestones = () => {
    if (loader === null) return;
    if (milestones.delete(`load ${loader}`)) loading?.loaded.resolve();
    if (milestones.delete(`stopped ${loader}`)) loading?.loaded.reject(new LoadUnfinished('The page stopped loading.'));
    if (milestones.delete(`firstPaint ${loader}`)) listeners.painted();
  };
  session.on('Page.lifecycleEvent', ({ frameId, loaderId, name }) => {
    if (frameId !== targetId) return;
    if (name === 'init') shownLoader = loaderId;
    if (name !== 'load' && name !== 'firstPaint') return;
    milestones.add(`${name} ${loaderId}`);
    checkMilestones();
  });
  // Also comes after "load", which has then been heard.
  session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId !== targetId) return;
    milestones.add(`stopped ${shownLoader}`);
    checkMilestones();
  });
  session.on('Page.javascriptDialogOpening', ({ type, message }) => {
    if (type !== 'beforeunload') reportFault(new Error(`A page opened a dialog of the browser: ${message}`));
    const accept = type === 'beforeunload' && (loading !== null || listeners.mayClose());
    session.send('Page.handleJavaScriptDialog', { accept }).catch(reportFault);
  });
  session.on('Page.screencastFrame', ({ sessionId }) => {
    session.send('Page.screencastFrameAck', { sessionId }).catch(() => {});
  });
  session.on('Runtime.exceptionThrown', ({ exceptionDetails }) => reportFault(describePageFault(exceptionDetails)));
  await Promise.all([
    session.send('Runtime.enable'),
    session.send('Page.enable'),
    session.send('Page.setLifecycleEventsEnabled', { enabled: true }),
  ]);

  /** They go with the session that added them, also when the page was lost in between. */
  const exchangeScripts = async ({ page, system }: PageConnection['scripts']) => {
    const own = await devtools.attach(targetId);
    const before = scripts;
    scripts = own;
    if (before) await devtools.send('Target.detachFromTarget', { sessionId: before.id });
    await Promise.all([
      own.send('Page.enable'),
      own.send('Page.addScriptToEvaluateOnNewDocument', { source: page }),
      own.send('Page.addScriptToEvaluateOnNewDocument', { source: system, worldName: 'system' }),
    ]);
  };

  /** While a page loads, Escape would stop it, and there is nothing yet that a key or a click could be meant for. */
  const ignoreInput = (ignore: boolean) => session.send('Input.setIgnoreInputEvents', { ignore });

  const goTo = async (address: string) => {
    const answer = await session.send('Page.navigate', { url: address });
    if (!answer.errorText) return answer;
    const Failure = answer.errorText === 'net::ERR_ABORTED' ? LoadUnfinished : Error;
    throw new Failure(`${address} could not be loaded: ${answer.errorText}`);
  };

  const finishLoad = async (address: string) => {
    await ignoreInput(false);
    // The gesture makes the browser ask the page before it closes the window.
    const { result } = await session.send('Runtime.evaluate', {
      expression: `performance.getEntriesByType('navigation')[0].responseStatus`,
      userGesture: true,
      returnByValue: true,
    });
    if (result.value !== 200) throw new Error(`${address} could not be loaded: status ${result.value}`);
    // Else the mouse's back button would leave the page.
    await session.send('Page.resetNavigationHistory');
  };

  const setMetrics = async () => {
    // Of nothing the browser makes the window's own size.
    const { width, height } = hiddenSize ?? { width: 0, height: 0 };
    // Unlike the browser's own zoom this one holds for this window alone. It stays as long as the session does.
    await session.send('Emulation.setDeviceMetricsOverride', {
      width: Math.round(width / zoom),
      height: Math.round(height / zoom),
      deviceScaleFactor: 0,
      scale: zoom,
      mobile: false,
    });
  };

  /** What takes the place of a dead page gets the size that was last set: that of the window while it was hidden. */
  const fillWindow = async ({ width, height }: PageSize) => {
    await session.send('Emulation.setDeviceMetricsOverride', {
      width: Math.round(width * zoom),
      height: Math.round(height * zoom),
      deviceScaleFactor: 0,
      mobile: false,
    });
    await setMetrics();
  };

  return {
    session,
    async load(address, connection, size) {
      const current: Loading = { loaded: Promise.withResolvers(), givenUp: Promise.withResolvers() };
      loading = current;
      const tooLong = new LoadUnfinished(`${address} took too long to load.`);
      const mute = new LoadUnfinished(`${address} has not connected.`);
      let impatience = setTimeout(() => current.givenUp.reject(tooLong), LONGEST_LOAD_MS);
      /** A load that was given up leaves the page to the next one. */
      const step = async <T>(answer: Promise<T>): Promise<T> => {
        const value = await answer;
        if (loading !== current) throw new Gone('The load was given up.');
        return value;
      };
      const work = async () => {
        await step(ignoreInput(true));
        // A dead page does nothing at all until it is sent somewhere. And to another heading the browser would go within
        // the page that stands, and load nothing.
        if (lost || address.includes('#')) await step(goTo(`${PAGE_ORIGIN}/start`));
        if (lost && !hiddenSize) await step(fillWindow(size));
        lost = false;
        await step(Promise.all([giveCookie(), exchangeScripts(connection.scripts)]));
        milestones.clear();
        loader = null;
        const { loaderId } = await step(goTo(address));
        loader = loaderId ?? null;
        checkMilestones();
        await step(current.loaded.promise);
        // The browser's connections may have died while it loaded: then it got no scripts, and can do nothing.
        clearTimeout(impatience);
        impatience = setTimeout(() => current.givenUp.reject(mute), LONGEST_SILENCE_MS);
        await step(connection.opened);
        clearTimeout(impatience);
        await finishLoad(address);
      };
      try {
        // A page that is lost or stuck may leave the browser's answer out for ever.
        await Promise.race([Promise.all([work(), current.loaded.promise]), current.givenUp.promise]);
      } finally {
        clearTimeout(impatience);
        if (loading === current) loading = null;
      }
    },
    lose() {
      lost = true;
      loading?.givenUp.reject(new Gone('The page was lost while it was loading.'));
    },
    async setHidden(hidden) {
      if (!hidden && hiddenSize) {
        hiddenSize = null;
        await setMetrics();
      }
      await session.send('Emulation.setFocusEmulationEnabled', { enabled: hidden });
      // Somebody has to look, or the page draws once a second. A glance now and then will do.
      const glance = { format: 'jpeg', quality: 1, maxWidth: 16, maxHeight: 16, everyNthFrame: 600 } as const;
      await (hidden ? session.send('Page.startScreencast', glance) : session.send('Page.stopScreencast'));
    },
    async setHiddenSize(size) {
      hiddenSize = size;
      await setMetrics();
    },
    watch: (size) => watchPage(devtools, targetId, size),
    async setZoom(factor) {
      zoom = factor;
      await setMetrics();
    },
    silence: () => silencePage(session),
    async close() {
      await devtools.send('Target.closeTarget', { targetId });
    },
  };
}

const SHOWN_CALLS = 10;

/** Where it happened in the page: our own call stack would say nothing. */
function describePageFault({ text, exception, stackTrace }: PageFault): string {
  const calls = (stackTrace?.callFrames ?? [])
    .slice(0, SHOWN_CALLS)
    .map(
      ({ functionName, url, lineNumber, columnNumber }) =>
        `\n    at ${functionName || '<anonymous>'} (${url}:${lineNumber + 1}:${columnNumber + 1})`,
    );
  return `A page failed: ${exception?.description ?? text}${calls.join('')}`;
}
