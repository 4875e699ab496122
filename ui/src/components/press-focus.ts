import { isSameSpot, isSoonAfter } from './hasty-hands.ts';

const PRESSED = 'button, summary, a[href]';
/** A slider moves by other keys. */
const TAKES_SPACE = `${PRESSED}, input:not([type=range]), select, textarea`;

/** What is only pressed, and needs no focus for it. */
export const isPressed = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(PRESSED) !== null;

/**
 * A button that is pressed with the mouse doesn't get the focus: the next key is meant for the show or for the list that
 * was worked with. A field or button that has it gives it up, and keeps it only within its own dialog or popup.
 */
export function keepFocusFromMouse(): void {
  let byMouse = false;
  addEventListener('pointerdown', ({ pointerType }) => {
    byMouse = pointerType === 'mouse';
  });
  addEventListener('mousedown', (event) => {
    if (!byMouse || !isPressed(event.target)) return;
    event.preventDefault();
    const { activeElement: focused } = document;
    const isWithin = event.target instanceof Node && focused?.closest('dialog, [popover]')?.contains(event.target);
    if (focused instanceof HTMLElement && focused.matches(TAKES_SPACE) && !isWithin) focused.blur();
  });
}

/**
 * A key that is held down presses only what it was meant for. Until it repeats, a dialog may have opened or closed, and
 * another button has the focus.
 */
export function keepHeldKeysInPlace(): void {
  let meantFor: EventTarget | null = null;
  addEventListener(
    'keydown',
    (event) => {
      if (!event.repeat) meantFor = event.target;
      if (event.target === meantFor || (event.key !== 'Enter' && event.key !== ' ')) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}

/**
 * Enter pressed again before the hand has paused is only for the list or dialog that got the first one: a dialog may have
 * opened or closed since, or a song been found. After another key or a click it is meant.
 */
export function keepDoublePressesInPlace(): void {
  let last: Event | null = null;
  let meantFor: Element | null = null;
  const pause = () => {
    last = null;
  };
  addEventListener('pointerdown', pause, true);
  // Not every letter comes by a key of its own.
  addEventListener('input', pause, true);
  addEventListener(
    'keydown',
    (event) => {
      // Who holds it down isn't hasty.
      if (event.key !== 'Enter' || event.repeat) return pause();
      const place = event.target instanceof Element ? event.target.closest('dialog, [role=listbox]') : null;
      if (!last || !isSoonAfter(last, event)) meantFor = place;
      if (place === meantFor) {
        last = event;
        return;
      }
      // It doesn't count as the last one: who presses in a steady rhythm would never get through.
      event.preventDefault();
      event.stopImmediatePropagation();
    },
    true,
  );
}

/**
 * The second half of a double-click is only for the layer that got the first: a dialog may have closed or opened since, and
 * keeps its focus.
 */
export function keepDoubleClicksInPlace(): void {
  let meantFor: Element | null = null;
  let third: MouseEvent | null = null;
  const press = (event: MouseEvent) => {
    const layer = event.target instanceof Element ? event.target.closest('dialog, [popover], system-layer') : null;
    // Where the system counts to three, the fourth click is a first one again.
    const isFourth = event.detail === 1 && third !== null && isSoonAfter(third, event) && isSameSpot(third, event);
    if (event.detail > 2) third = event;
    else if (!isFourth) third = null;
    if (event.detail < 2 && !isFourth) meantFor = layer;
    if (layer === meantFor) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener('mousedown', press, true);
  addEventListener('click', press, true);
}
