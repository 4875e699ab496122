import { inTurn } from '../shared/in-turn.ts';
import { Gone } from './devtools.ts';
import { reportFault } from './faults.ts';
import {
  type GiveKeyboardBack,
  keepKeyboard,
  type NativeWindow,
  type Placement,
  type WindowState,
} from './native-window.ts';
import type { Rectangle } from './platform.ts';
import type { WindowEvents } from './window-events.ts';

/**
 * Where a window is and whether it is shown. The browser doesn't tell when the user moves, minimises or brings back a
 * window, so it is asked a few times a second.
 */
export interface WindowPlacement {
  now(): Placement;
  /** Takes the place of the window that the browser had before, with its state. */
  adopt(native: NativeWindow, bounds: Partial<Rectangle>): Promise<void>;
  lose(): void;
  /** Waits for `ready` in its turn, so that what is asked for later comes later. */
  setState(state: WindowState, giveBack: GiveKeyboardBack, ready?: Promise<void>): Promise<void>;
  /** A minimised window goes there when it comes back: the browser moves only what can be seen. */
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
  /** Where a minimised window still has to go. */
  let awaited: Partial<Rectangle> | null = null;
  const changeInTurn = inTurn();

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

  /** One at a time, so that `observe` never takes a window halfway through a change for the user's wish. */
  const change = (work: (living: NativeWindow) => Promise<Placement>): Promise<void> =>
    changeInTurn(async () => {
      if (!native) throw new Gone('The window has no page.');
      note(await work(native));
    });

  const goWhereAwaited = async (window: NativeWindow, found: Placement): Promise<Placement> => {
    if (!awaited || found.state === 'minimized') return found;
    const bounds = awaited;
    awaited = null;
    return window.setBounds(bounds);
  };

  return {
    now: () => placement,
    async adopt(found, bounds) {
      const { state } = placement;
      if (state === 'minimized') {
        await found.setState(state, keepKeyboard);
        awaited = bounds;
        placement = { bounds: { ...placement.bounds, ...bounds }, state };
      } else {
        // Window managers may ignore the place that a window asks for at its creation.
        const placed = await found.setBounds(bounds);
        await found.setState(state, keepKeyboard);
        placement = { bounds: placed.bounds, state };
      }
      native = found;
    },
    lose() {
      native = null;
    },
    setState: (state, giveBack, ready) =>
      change(async (window) => {
        await ready;
        if (awaited && state !== 'minimized') {
          const found = await window.setState('normal', giveBack);
          // It took too long already. `observe` sends it to its place.
          if (found.state === 'minimized') return placement;
          await goWhereAwaited(window, found);
        }
        return { state: (await window.setState(state, giveBack)).state, bounds: placement.bounds };
      }),
    setBounds: (bounds) =>
      change(async (window) => {
        if (placement.state !== 'minimized') return window.setBounds(bounds);
        awaited = bounds;
        return { state: placement.state, bounds };
      }),
    async observe() {
      if (!native) return;
      await change(async (window) => {
        const { state, bounds } = await goWhereAwaited(window, await window.read());
        if (state === 'minimized') return { state, bounds: placement.bounds };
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
