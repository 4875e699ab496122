/*
 * Draws places as buttons, where a press only hands the path to `go`; the highlight changes when
 * the caller then calls `mark`. The buttons start outside the Tab order, so `mark` must run once
 * before Tab can reach one.
 */
import type { FilePlace } from '../../../src/shared/drawn-files.ts';
import { create, icon, onPress } from './elements.ts';

export interface Places {
  readonly element: HTMLElement;
  /** Marks the place that is shown. */
  mark(path: string): void;
  keyDown(event: KeyboardEvent): void;
}

/** One stop of the Tab key; the arrow keys go from place to place. */
export function drawPlaces(places: readonly FilePlace[], go: (path: string) => void): Places {
  const buttons = places.map(({ label, path, kind }) => {
    const name = create('span', { dir: 'auto' }, label);
    const button = create('button', { class: 'place', title: path, tabindex: -1 }, icon(kind), name);
    onPress(button, () => go(path));
    return button;
  });
  const stopAt = (stop: HTMLElement | undefined) => {
    for (const button of buttons) button.tabIndex = button === stop ? 0 : -1;
  };
  return {
    element: create('nav', { class: 'places', 'aria-label': 'Places' }, ...buttons),
    mark(path) {
      const here = places.findIndex((place) => place.path === path);
      for (const [index, button] of buttons.entries()) button.ariaCurrent = index === here ? 'location' : null;
      // A path that is no place gives -1: no button is current, and the first takes the Tab stop
      // so that the list stays reachable.
      stopAt(buttons[here] ?? buttons[0]);
    },
    keyDown(event) {
      const at = buttons.findIndex((button) => button.matches(':focus'));
      // With three places, ArrowDown on the last looks up index 3 and finds nothing, so the focus
      // stays instead of wrapping round. Other keys add 0.
      const next = buttons[at + (event.key === 'ArrowDown' ? 1 : event.key === 'ArrowUp' ? -1 : 0)];
      if (at === -1 || !next) return;
      stopAt(next);
      next.focus();
    },
  };
}
