import { SHOW_WINDOW_BRIDGES } from '../../bridges/window-bridges.ts';
import type { AppWindow, Monitor, Rectangle } from '../../platform/platform.ts';
import type { Running } from '../running.ts';
import type { DisplayFullscreen } from '../windows/display-fullscreen.ts';
import { warnHost } from '../windows/host-warning.ts';
import { followFullscreen } from '../windows/window-fullscreen.ts';

const WIDTH = 1280;
const HEIGHT = 800;

/** One window of the singer display, from its opening to its end. */
export interface SingerWindow {
  readonly window: AppWindow;
  readonly fullscreen: DisplayFullscreen;
  ready: boolean;
  monitor: number;
  /** It stands there because there was no other monitor. */
  lacksMonitor: boolean;
  /** Where the singers may be looking: losing one of these monitors pauses the song. */
  readonly monitorsUsed: Set<number>;
}

export async function openSingerWindow(running: Running, monitor: Monitor): Promise<SingerWindow> {
  const { width, height, ...position } = singerWindowBounds(monitor);
  const window = await running.desktop.createWindow({
    page: 'display/index.html',
    title: 'Singer Display',
    width,
    height,
    position,
    background: '#000000',
    shown: 'hidden',
    zoom: 1,
    bridge: SHOW_WINDOW_BRIDGES,
    menu: 'on-alt',
  });
  const fullscreen = followFullscreen(window, true, () => {
    if (!window.alive) return;
    warnHost(
      running,
      'Could not change singer display fullscreen',
      'The singer display is still open. Try the fullscreen button again or use the window controls.',
    );
  });
  return { window, fullscreen, ready: false, monitor: monitor.id, lacksMonitor: false, monitorsUsed: new Set() };
}

export function singerWindowBounds({ workArea }: Monitor): Rectangle {
  const { x, y, width, height } = workArea;
  return { x, y, width: Math.min(WIDTH, width), height: Math.min(HEIGHT, height) };
}
