import { setTimeout as wait } from 'node:timers/promises';
import type { DevtoolsSession } from './devtools.ts';
import type { Rectangle } from './platform.ts';

export type WindowState = 'normal' | 'minimized' | 'maximized' | 'fullscreen';

export interface Placement {
  /** Of a minimised window: where it will be when it comes back. */
  readonly bounds: Rectangle;
  readonly state: WindowState;
}

/** A window of the browser, as the system's window manager knows it. */
export interface NativeWindow {
  read(): Promise<Placement>;
  /** Waits until the window manager has done it, but not for ever: some don't do what they are asked. */
  setState(state: WindowState): Promise<Placement>;
  setBounds(bounds: Partial<Rectangle>): Promise<Placement>;
}

const LONGEST_CHANGE_MS = 2_000;

export async function findNativeWindow(session: DevtoolsSession): Promise<NativeWindow> {
  const { windowId } = await session.send('Browser.getWindowForTarget');

  const read = async (): Promise<Placement> => {
    const { bounds } = await session.send('Browser.getWindowBounds', { windowId });
    const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = bounds;
    return { bounds: { x: left, y: top, width, height }, state: windowState };
  };
  const settle = async (done: (placement: Placement) => boolean): Promise<Placement> => {
    const deadline = performance.now() + LONGEST_CHANGE_MS;
    for (;;) {
      const placement = await read();
      if (done(placement) || performance.now() > deadline) return placement;
      await wait(20);
    }
  };
  const setState = async (state: WindowState): Promise<Placement> => {
    const current = await read();
    if (current.state === state) return current;
    // The browser goes from one special state to another only by way of the normal one.
    if (state !== 'normal' && current.state !== 'normal') await setState('normal');
    await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: state } });
    return settle((placement) => placement.state === state);
  };

  return {
    read,
    setState,
    async setBounds({ x, y, width, height }) {
      await setState('normal');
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
