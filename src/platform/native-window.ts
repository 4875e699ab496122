import { setTimeout as wait } from 'node:timers/promises';
import type { Devtools } from './devtools.ts';
import type { Rectangle } from './platform.ts';

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

/** To the window that had it. */
export type GiveKeyboardBack = () => Promise<void>;

export const keepKeyboard: GiveKeyboardBack = async () => {};

export interface Placement {
  /** Of a minimised window: where it will be when it comes back. */
  readonly bounds: Rectangle;
  readonly state: WindowState;
}

/** A window of the browser, as the system's window manager knows it. */
export interface NativeWindow {
  /** By how much the window is larger than its page, where the browser counts its frame in. */
  readonly frame: { readonly width: number; readonly height: number };
  read(): Promise<Placement>;
  /**
   * Waits until the window manager has done it, but not for ever: some don't do what they are asked. A window that comes
   * up or fills the screen takes the keyboard; `giveBack` is called in the same breath, so that hardly a key goes astray.
   */
  setState(state: WindowState, giveBack: GiveKeyboardBack): Promise<Placement>;
  setBounds(bounds: Partial<Rectangle>): Promise<Placement>;
}

const LONGEST_CHANGE_MS = 2_000;
/** On a busy computer a window needs its time, and what plays in it had better be seen. */
const LONGEST_RETURN_MS = 8_000;
const ASK_AGAIN_MS = 500;

export async function findNativeWindow(devtools: Devtools, targetId: string): Promise<NativeWindow> {
  const session = await devtools.attach(targetId);
  const [{ windowId }, { result }] = await Promise.all([
    session.send('Browser.getWindowForTarget'),
    session.send('Runtime.evaluate', {
      expression: '({ width: outerWidth - innerWidth, height: outerHeight - innerHeight })',
      returnByValue: true,
    }),
  ]);

  const read = async (): Promise<Placement> => {
    const { bounds } = await session.send('Browser.getWindowBounds', { windowId });
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds;
    return { bounds: { x: left, y: top, width, height }, state: windowState };
  };
  const ask = (windowState: WindowState) =>
    session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
  const becomes = async (state: WindowState, longestMs: number): Promise<Placement> => {
    const deadline = performance.now() + longestMs;
    // macOS minimises no window that is leaving fullscreen, which takes a second. The browser calls it normal already.
    const mayGoUnheard = process.platform === 'darwin' && state === 'minimized';
    let askedAt = performance.now();
    for (;;) {
      const placement = await read();
      const now = performance.now();
      if (placement.state === state || now > deadline) return placement;
      if (mayGoUnheard && now > askedAt + ASK_AGAIN_MS) {
        askedAt = now;
        await ask(state);
      }
      await wait(20);
    }
  };
  const setState: NativeWindow['setState'] = async (state, giveBack) => {
    const current = await read();
    if (current.state === state) return current;
    // The browser goes from one special state to another only by way of the normal one.
    if (state !== 'normal' && current.state !== 'normal') {
      const between = await setState('normal', giveBack);
      return between.state === 'normal' ? setState(state, giveBack) : between;
    }
    await Promise.all([ask(state), giveBack()]);
    return becomes(state, current.state === 'minimized' ? LONGEST_RETURN_MS : LONGEST_CHANGE_MS);
  };

  return {
    frame: result.value,
    read,
    setState,
    async setBounds({ x, y, width, height }) {
      await setState('normal', keepKeyboard);
      const bounds = {
        ...(x === undefined ? {} : { left: Math.round(x) }),
        ...(y === undefined ? {} : { top: Math.round(y) }),
        ...(width === undefined ? {} : { width: Math.round(width) }),
        ...(height === undefined ? {} : { height: Math.round(height) }),
      };
      await session.send('Browser.setWindowBounds', { windowId, bounds });
      return read();
    },
  };
}
