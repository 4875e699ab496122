import { setTimeout as wait } from 'node:timers/promises';
import { SHOW_WINDOW_BRIDGES } from '../../bridges/window-bridges.ts';
import type { AppWindow } from '../../platform/platform.ts';
import { MELVANE_PRODUCT_NAME } from '../../shared/product-names.ts';
import type { Running } from '../running.ts';
import type { DisplayFullscreen } from './display-fullscreen.ts';
import type { HostEntrance } from './host-entrance.ts';
import { warnHost } from './host-warning.ts';
import { followFullscreen } from './window-fullscreen.ts';

const LONGEST_WAIT_FOR_PAINT_MS = 200;
const BETWEEN_ATTEMPTS_MS = 1_000;

/** The window from which the host runs the show. Closing it ends the application. */
export interface HostWindow {
  /** Null once it is closed. */
  readonly window: AppWindow | null;
  readonly fullscreen: DisplayFullscreen;
  zoom(percent: number): void;
  loadPage(): Promise<void>;
}

export async function openHostWindow(running: Running, entrance: HostEntrance): Promise<HostWindow> {
  const { application, desktop, settings, reportFault } = running;
  const window = await desktop.createWindow({
    page: 'renderer/index.html',
    title: MELVANE_PRODUCT_NAME,
    width: 1440,
    height: 900,
    position: null,
    background: '#090e18',
    shown: entrance.splash ? 'hidden' : 'focused',
    zoom: settings.hostZoom / 100,
    bridge: SHOW_WINDOW_BRIDGES,
    menu: 'shown',
  });
  let zoomed: number = settings.hostZoom;
  let loading = false;
  /** The browser died: its new window may lie behind others, or be minimised. */
  let outOfSight = false;

  /** The splash still stands: the host has seen no window yet, and nothing is lost by starting again. */
  const giveUpStart = () => {
    entrance.dismissSplash();
    application
      .showErrorBox('Melvane could not open the workspace', 'Close Melvane and relaunch it to try again.')
      .catch(reportFault)
      .finally(application.quit);
  };

  const loadPage = async () => {
    if (loading) return;
    loading = true;
    let pauseMs = 0;
    while (window.alive && !running.shuttingDown) {
      try {
        await window.load();
        break;
      } catch (error) {
        if (running.shuttingDown) break;
        reportFault(error);
        if (entrance.splash) {
          giveUpStart();
          break;
        }
        await wait(pauseMs);
        pauseMs = BETWEEN_ATTEMPTS_MS;
      }
    }
    loading = false;
    if (!outOfSight || !window.alive || running.shuttingDown) return;
    outOfSight = false;
    await window.show(true);
  };

  window.painted.subscribe(entrance.windowPainted);
  window.loaded.subscribe(() => void setTimeout(entrance.windowPainted, LONGEST_WAIT_FOR_PAINT_MS).unref());
  window.pageLost.subscribe((loss) => {
    running.diagnostics.record('renderer-exited');
    entrance.pageLost();
    outOfSight ||= loss === 'browser';
    if (running.shuttingDown || loading) return;
    if (entrance.splash) return giveUpStart();
    loadPage().catch(reportFault);
  });
  // "Quit" in the menu bar or the Dock of macOS asks one window after the other to close, this one first, and a refusal
  // ends it. So the singer display, which would only hide, isn't asked, and the application quits in its own order.
  window.closeRequested.subscribe((closing) => {
    if (process.platform !== 'darwin' || running.shuttingDown) return;
    closing.refuse();
    application.quit();
  });
  window.closed.subscribe(application.quit);

  return {
    get window() {
      return window.alive ? window : null;
    },
    fullscreen: followFullscreen(window, false, () => warnHost(running, 'Could not change host fullscreen.', '')),
    zoom(percent) {
      if (percent === zoomed) return;
      zoomed = percent;
      window.setZoom(percent / 100).catch(reportFault);
    },
    loadPage,
  };
}
