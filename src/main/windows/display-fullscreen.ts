const LONGEST_TRANSITION_MS = 2_000;

/**
 * Whether one window fills its monitor. Wish and truth are kept apart: a window takes its time, and a second wish in
 * the meantime is followed when the first has come about.
 */
export interface DisplayFullscreen {
  set(on: boolean): void;
  toggle(): void;
  /** False: the window is neither fullscreen nor becoming it. */
  exit(): boolean;
  /** The window tells that it changed. */
  changed(on: boolean): void;
  /** The window is gone. */
  close(): void;
}

export interface FullscreenWindow {
  setFullscreen(on: boolean): Promise<void>;
  isFullscreen(): boolean;
  /** The window didn't follow. */
  failed(): void;
  /** Whether Escape would leave fullscreen now. */
  exitPossible(possible: boolean): void;
}

export function createDisplayFullscreen(window: FullscreenWindow): DisplayFullscreen {
  let actual = false;
  let desired = false;
  let closed = false;
  let transition: { readonly timer: NodeJS.Timeout } | null = null;

  const endTransition = () => {
    clearTimeout(transition?.timer);
    transition = null;
  };

  const fail = () => {
    endTransition();
    desired = actual;
    window.exitPossible(actual);
    window.failed();
  };

  const check = (attempted: boolean) => {
    transition = null;
    try {
      actual = window.isFullscreen();
    } catch {
      return fail();
    }
    if (actual !== attempted && desired === attempted) return fail();
    apply();
  };

  const apply = () => {
    window.exitPossible(actual || desired);
    if (closed || transition || actual === desired) return;
    const attempted = desired;
    const current = { timer: setTimeout(() => check(attempted), LONGEST_TRANSITION_MS) };
    transition = current;
    window.setFullscreen(attempted).catch(() => {
      if (transition === current) fail();
    });
  };

  const set = (on: boolean) => {
    if (closed) return;
    desired = on;
    apply();
  };

  return {
    set,
    toggle: () => set(!desired),
    exit() {
      if (closed || (!actual && !desired)) return false;
      set(false);
      return true;
    },
    changed(on) {
      if (closed) return;
      const asked = transition !== null;
      endTransition();
      actual = on;
      if (!asked) desired = on;
      apply();
    },
    close() {
      closed = true;
      endTransition();
    },
  };
}
