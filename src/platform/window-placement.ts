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
  let lastSeen = first.bounds;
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
    if (isShown && !isSame(before.bounds, next.bounds)) events.moved.emit();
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
    setState: (state) =>
      change(async (window) => ({ state: (await window.setState(state)).state, bounds: placement.bounds })),
    setBounds: (bounds) => change((window) => window.setBounds(bounds)),
    async observe() {
      if (!native) return;
      await change(async (window) => {
        const { state, bounds } = await window.read();
        // Some window managers let a window glide to its place: it has arrived when it is seen there twice.
        const arrived = isSame(bounds, lastSeen);
        lastSeen = bounds;
        return { state, bounds: arrived ? bounds : placement.bounds };
      });
    },
  };
}

function isSame(one: Rectangle, other: Rectangle): boolean {
  return one.x === other.x && one.y === other.y && one.width === other.width && one.height === other.height;
}
