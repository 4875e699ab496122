const PRESSED = 'button, summary, a[href]';

/** What is only pressed, and needs no focus for it. */
export const isPressed = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest(PRESSED) !== null;

/**
 * A button that is pressed with the mouse leaves the focus where it was: the next key is meant for the show or for the
 * list that was worked with, not for the same button again.
 */
export function keepFocusFromMouse(): void {
  let byMouse = false;
  addEventListener('pointerdown', ({ pointerType }) => {
    byMouse = pointerType === 'mouse';
  });
  addEventListener('mousedown', (event) => {
    if (byMouse && isPressed(event.target)) event.preventDefault();
  });
}
