import { Gone } from './devtools.ts';
import { reportFault } from './faults.ts';
import type { NativeWindow, Placement, WindowState } from './native-window.ts';
import type { Rectangle } from './platform.ts';
import type { WindowEvents } from './window-events.ts';

/**
 * Where a window is and whether it is shown. The browser tells nobody when the user moves, minimises or brings back a
 * window, so it is asked a few times a second.
 */
export interface WindowPlacement {
  now(): Placement;
  /** Takes the place of the window that the browser had before, with its state. */
  adopt(native: NativeWindow, bounds: Partial<Rectangle>): Promise<void>;
  lose(): void;
  setState(state: WindowState): Promise<void>;
  setBounds(bounds: Rectangle): Promise<void>;
  observe(): Promise<void>;
}

export function createWindowPlacement(
  first: Placement,
  events: WindowEvents,
  setHidden: (hidden: boolean) => Promise<void>,
): WindowPlacement {
  let native: NativeWindow | null = null;
  let placement = first;
  let last: Promise<unknown> = Promise.resolve();

  const note = (next: Placement) => {
    const before = placement;
    placement = next;
    const isShown = next.state !== 'minimized';
    if (before.state !== next.state) {
      if (before.state === 'fullscreen') events.leftFullscreen.emit();
      if (next.state === 'fullscreen') events.enteredFullscreen.emit();
    }
    if (isShown !== (before.state !== 'minimized')) {
      setHidden(!isShown).catch(reportFault);
      events.shownChanged.emit(isShown);
    }
    const sides = ['x', 'y', 'width', 'height'] as const;
    if (isShown && sides.some((side) => before.bounds[side] !== next.bounds[side])) events.moved.emit();
  };

  /** One at a time, so that nobody sees the window halfway through a change. */
  const change = (work: (living: NativeWindow) => Promise<Placement>): Promise<void> => {
    const result = last.then(async () => {
      if (!native) throw new Gone('The window has no page.');
      note(await work(native));
    });
    last = result.catch(() => {});
    return result;
  };

  return {
    now: () => placement,
    async adopt(found, bounds) {
      const { state } = placement;
      // Window managers may ignore the place that a window asks for at its creation.
      const placed = await found.setBounds(bounds);
      await found.setState(state);
      placement = { bounds: placed.bounds, state };
      native = found;
    },
    lose() {
      native = null;
    },
    setState: (state) => change((window) => window.setState(state)),
    setBounds: (bounds) => change((window) => window.setBounds(bounds)),
    async observe() {
      if (native) await change((window) => window.read());
    },
  };
}
