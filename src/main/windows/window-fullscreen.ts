/*
 * Ties a window to the state kept by `createDisplayFullscreen`: wishes go to the window, and its
 * events come back as `changed`, also when the user switched by other means.
 */
import type { AppWindow } from '../../platform/platform.ts';
import { createDisplayFullscreen, type DisplayFullscreen } from './display-fullscreen.ts';

/** `leaveOnEscape`: while the window fills its monitor, Escape ends that and doesn't reach the page. */
export function followFullscreen(window: AppWindow, leaveOnEscape: boolean, warn: () => void): DisplayFullscreen {
  const fullscreen = createDisplayFullscreen({
    setFullscreen: (on) => window.setFullscreen(on),
    isFullscreen: () => window.fullscreen,
    failed: warn,
    exitPossible(possible) {
      // Claimed only while there is something to leave, so that the page gets Escape at other
      // times.
      if (leaveOnEscape) window.setClaimedKeys(possible ? ['Escape'] : []);
    },
  });
  window.enteredFullscreen.subscribe(() => fullscreen.changed(true));
  window.leftFullscreen.subscribe(() => fullscreen.changed(false));
  window.keyPressed.subscribe(({ type, code }) => {
    // Only the press counts, not the release. Outside fullscreen `exit` does nothing.
    if (leaveOnEscape && type === 'down' && code === 'Escape') fullscreen.exit();
  });
  window.closed.subscribe(fullscreen.close);
  return fullscreen;
}
