/*
 * Checks that a full-screen window on a Mac is minimised by one call of setState. The browser is
 * played by a few answers over a shared window state, which ignore a request to minimise while the
 * window is still leaving full screen.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Devtools } from './devtools.ts';
import { findNativeWindow, keepKeyboard, type WindowState } from './native-window.ts';

const LEAVING_TAKES_MS = 300;

/** A window that fills its monitor, as macOS and the browser treat it. */
function macWindow(): Devtools {
  let windowState: WindowState = 'fullscreen';
  let leftAt = 0;
  const answers: Readonly<Record<string, (asked: { bounds: { windowState: WindowState } }) => object>> = {
    'Browser.getWindowForTarget': () => ({ windowId: 1 }),
    'Runtime.evaluate': () => ({ result: { value: { width: 0, height: 0 } } }),
    'Browser.getWindowBounds': () => ({ bounds: { windowState } }),
    'Browser.setWindowBounds': ({ bounds }) => {
      if (windowState === 'fullscreen') leftAt = performance.now() + LEAVING_TAKES_MS;
      // Asked to minimise at 1,000 ms while full screen, the window stays as it is. Asked for
      // another state then, it takes that at once, but minimising works only after 1,300 ms.
      if (bounds.windowState !== 'minimized' || performance.now() > leftAt) windowState = bounds.windowState;
      return {};
    },
  };
  const send = async (method: string, asked: never) => answers[method]?.(asked);
  return { attach: async () => ({ send }) } as unknown as Devtools;
}

afterEach(() => void vi.unstubAllGlobals());

test('on a Mac a window that fills its monitor is hidden at the first try', async () => {
  // Inherits everything else from the real process and changes the platform alone; afterEach puts
  // the real one back.
  vi.stubGlobal('process', Object.create(process, { platform: { value: 'darwin' } }));
  const window = await findNativeWindow(macWindow(), 'target');
  expect((await window.setState('minimized', keepKeyboard)).state).toBe('minimized');
});
