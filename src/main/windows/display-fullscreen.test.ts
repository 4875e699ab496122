import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDisplayFullscreen } from './display-fullscreen.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** A window that does nothing by itself. */
function trial() {
  const asked: boolean[] = [];
  const state = { fullscreen: false, failures: 0, escapeLeaves: false };
  const fullscreen = createDisplayFullscreen({
    // Leaves `state.fullscreen` alone, so a request by itself never looks fulfilled.
    setFullscreen: async (on) => void asked.push(on),
    isFullscreen: () => state.fullscreen,
    failed: () => void state.failures++,
    exitPossible(possible) {
      state.escapeLeaves = possible;
    },
  });
  return { asked, state, fullscreen };
}

test('a second wish waits for the first transition', () => {
  const { asked, state, fullscreen } = trial();
  fullscreen.toggle();
  expect(state.escapeLeaves).toBe(true);
  fullscreen.toggle();
  // The second toggle is held back: `false` is asked only once `changed(true)` ends the first
  // transition.
  expect(asked).toEqual([true]);
  fullscreen.changed(true);
  expect(asked).toEqual([true, false]);
  fullscreen.changed(false);
  // Would fire a timeout left over from either transition and count it as a failure.
  vi.runAllTimers();
  expect(asked).toEqual([true, false]);
  expect(state).toMatchObject({ failures: 0, escapeLeaves: false });
});

test('a window that follows without saying so is no failure, one that does not follow is', () => {
  const { asked, state, fullscreen } = trial();
  fullscreen.set(true);
  state.fullscreen = true;
  vi.advanceTimersByTime(2_000);
  expect(state.failures).toBe(0);
  fullscreen.set(false);
  vi.advanceTimersByTime(2_000);
  expect(state).toMatchObject({ failures: 1, escapeLeaves: true });
  // The next toggle starts from what is really seen.
  fullscreen.toggle();
  // The window stayed fullscreen after the failed `false`, so toggling asks for `false` again, not
  // `true`.
  expect(asked).toEqual([true, false, false]);
});

test('what the user does with the window becomes the wish', () => {
  const { asked, fullscreen } = trial();
  fullscreen.changed(true);
  expect(asked).toEqual([]);
  expect(fullscreen.exit()).toBe(true);
  expect(asked).toEqual([false]);
  fullscreen.changed(false);
  expect(fullscreen.exit()).toBe(false);
  fullscreen.close();
  fullscreen.toggle();
  expect(asked).toEqual([false]);
});
