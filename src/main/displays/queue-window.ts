import { setTimeout as wait } from 'node:timers/promises';
import { queueDisplayBridge } from '../../bridges/queue-display-bridge.ts';
import type { AppWindow, Monitor, Rectangle } from '../../platform/platform.ts';
import type { Running } from '../running.ts';
import type { DisplayFullscreen } from '../windows/display-fullscreen.ts';
import { followFullscreen } from '../windows/window-fullscreen.ts';

const WIDTH = 1280;
const HEIGHT = 780;
/** A little more than a window may take to leave fullscreen. */
const LONGEST_EXIT_MS = 2_250;

/** One window of the queue display, from its opening to its end. */
export interface QueueWindow {
  readonly window: AppWindow;
  readonly fullscreen: DisplayFullscreen;
  ready: boolean;
  monitor: number;
  /** It was hidden for the singer display, which is no wish of the host's. */
  gaveWay: boolean;
}

export async function openQueueWindow(running: Running, monitor: Monitor): Promise<QueueWindow> {
  const { width, height, ...position } = queueWindowBounds(monitor);
  const window = await running.desktop.createWindow({
    page: 'queue-display/index.html',
    title: 'Queue Display',
    width,
    height,
    position,
    background: '#090e18',
    shown: 'hidden',
    zoom: 1,
    bridge: { qmrQueueDisplay: queueDisplayBridge },
    menu: 'on-alt',
  });
  const fullscreen = followFullscreen(window, true, () => {
    running.showNotice('Could not change Queue Display fullscreen. Try the window controls.', 'error');
  });
  return { window, fullscreen, ready: false, monitor: monitor.id, gaveWay: false };
}

/** In the middle of the monitor. */
export function queueWindowBounds({ workArea }: Monitor): Rectangle {
  const width = Math.min(WIDTH, workArea.width);
  const height = Math.min(HEIGHT, workArea.height);
  return {
    x: workArea.x + Math.floor((workArea.width - width) / 2),
    y: workArea.y + Math.floor((workArea.height - height) / 2),
    width,
    height,
  };
}

/** False: it still fills its monitor, or is gone. */
export async function leavesFullscreen({ window, fullscreen }: QueueWindow): Promise<boolean> {
  if (window.alive && window.fullscreen) {
    const left = Promise.withResolvers<void>();
    const subscriptions = [window.leftFullscreen.subscribe(left.resolve), window.closed.subscribe(left.resolve)];
    fullscreen.exit();
    await Promise.race([left.promise, wait(LONGEST_EXIT_MS, undefined, { ref: false })]);
    for (const unsubscribe of subscriptions) unsubscribe();
  }
  return window.alive && !window.fullscreen;
}
