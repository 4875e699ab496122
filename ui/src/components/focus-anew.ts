/**
 * A closing `<dialog>` hands the focus back without the cursor, and a field without one takes no letters. To focus what
 * has the focus already changes nothing.
 */
export function focusAnew(element: Element | null): void {
  if (!(element instanceof HTMLElement)) return;
  element.blur();
  element.focus({ preventScroll: true });
}
