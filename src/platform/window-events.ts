/*
 * Makes a new set of signals at each call, all of which pass a listener's error to `reportFault`,
 * so it never reaches the code that emits.
 */
import { reportFault } from './faults.ts';
import type { KeyPress, PageLoss, Refusable } from './platform.ts';
import { createSignal } from './signal.ts';

/**
 * Follows from the function's result, so a signal added there appears here too.
 */
export type WindowEvents = ReturnType<typeof createWindowEvents>;

/** All that can happen to a window, from the side that makes it known. */
export function createWindowEvents() {
  const signal = <T>() => createSignal<T>(reportFault);
  return {
    painted: signal<void>(),
    loaded: signal<void>(),
    loadFailed: signal<string>(),
    pageLost: signal<PageLoss>(),
    shownChanged: signal<boolean>(),
    moved: signal<void>(),
    enteredFullscreen: signal<void>(),
    leftFullscreen: signal<void>(),
    closeRequested: signal<Refusable>(),
    closed: signal<void>(),
    keyPressed: signal<KeyPress>(),
    linkFollowed: signal<string>(),
  };
}
