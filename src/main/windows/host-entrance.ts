/*
 * Holds back actions and a session until the host window can take them, and hands over from the
 * splash to that window. The window reports `windowPainted`, `pageReportsReady` and `pageLost`, in
 * whatever order they come, and both flags must be set before the splash gives way or a session
 * opens. Actions need only the page. After a loss they queue again until the page reports anew.
 */
import { type HostAction, shell } from '../../bridges/shell.ts';
import type { AppWindow } from '../../platform/platform.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { StartupSplash } from './startup-splash.ts';

/**
 * Further actions are dropped without a word while this many wait.
 */
const MOST_WAITING_ACTIONS = 16;

/** What wants to reach the host, and may have to wait until the host window can take it. */
export interface HostEntrance {
  /** Shown until the host window can be seen and used. */
  splash: StartupSplash | null;
  dismissSplash(): void;
  /** Null while there is nothing but the splash, which comes forward in its place. */
  bringForward(): AppWindow | null;
  dispatch(action: HostAction): void;
  openSession(file: string): void;
  readonly sessionWaits: boolean;
  /** Resolves when the host can see a question in the host window. */
  whenReady(): Promise<AppWindow>;

  windowPainted(): void;
  pageReportsReady(): void;
  pageLost(): void;
}

export function createHostEntrance(
  running: Running,
  services: Uses<'bumperMusic' | 'sessionFiles'>,
  waiting: { readonly action: HostAction | null; readonly session: string | null },
): HostEntrance {
  let actions: HostAction[] = waiting.action ? [waiting.action] : [];
  let { session } = waiting;
  let painted = false;
  let pageReady = false;
  let ready = Promise.withResolvers<AppWindow>();

  // Called whenever one of its conditions may have come true. If one is still missing, the session
  // stays and a later call opens it.
  const openWaitingSession = () => {
    if (!session || !painted || !pageReady || running.shuttingDown) return;
    if (!entrance.bringForward()) return;
    const file = session;
    // Cleared before the file is handed over, so that a call from within `open` can't open it
    // twice.
    session = null;
    services.sessionFiles.open(file);
  };

  const reveal = () => {
    const { hostWindow } = running;
    if (!entrance.splash || !hostWindow || !painted || !pageReady || running.shuttingDown) return;
    const { splash } = entrance;
    // `pageLost` may replace `ready` while the splash gives way. Taking `resolve` now makes sure
    // that those who already wait on this promise get their answer.
    const { resolve } = ready;
    // Taken away first, so that a further report finds no splash and can't start a second
    // handover.
    entrance.splash = null;
    splash
      .giveWayTo(hostWindow)
      .catch((error: unknown) => {
        if (!running.shuttingDown) running.reportFault(error);
      })
      .finally(() => resolve(hostWindow));
  };

  const entrance: HostEntrance = {
    splash: null,
    dismissSplash() {
      entrance.splash?.dismiss();
      entrance.splash = null;
    },
    bringForward() {
      const { hostWindow } = running;
      if (entrance.splash && !pageReady) {
        entrance.splash.focus();
        return null;
      }
      hostWindow?.show(true).catch(running.reportFault);
      return hostWindow;
    },
    dispatch(action) {
      // `bringForward` runs even if the action must wait, so the host sees the window or the
      // splash come forward at once.
      if (entrance.bringForward() && pageReady) running.tellHost(shell.onAppAction, action);
      else if (actions.length < MOST_WAITING_ACTIONS) actions.push(action);
    },
    openSession(file) {
      // There is one place for a session: a newer file replaces one that still waits.
      session = file;
      if (!pageReady) services.bumperMusic.skipLaunch();
      openWaitingSession();
    },
    get sessionWaits() {
      return session !== null;
    },
    whenReady: () => ready.promise,

    windowPainted() {
      // Painting can be reported more than once, by the window itself and by a timer after
      // loading.
      if (painted) return;
      painted = true;
      reveal();
      openWaitingSession();
    },
    pageReportsReady() {
      const { hostWindow } = running;
      if (pageReady || !hostWindow) return;
      pageReady = true;
      // With a splash, `whenReady` resolves only after the handover, even a failed one. If the
      // window isn't painted yet, `reveal` does nothing here and `windowPainted` calls it again.
      if (entrance.splash) reveal();
      else ready.resolve(hostWindow);
      openWaitingSession();
      for (const action of actions) running.tellHost(shell.onAppAction, action);
      // Emptied once sent, or a page that is loaded again would get the same actions a second
      // time.
      actions = [];
    },
    pageLost() {
      // Only a promise that belonged to a ready page is replaced. Whoever waits since before the
      // first report keeps a promise that will still be resolved.
      if (pageReady) ready = Promise.withResolvers();
      pageReady = false;
    },
  };
  return entrance;
}
