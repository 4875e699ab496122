const SAME_PRESS_MS = 400;
const SAME_SPOT = 32;

/**
 * Presses that follow each other quickly on one button, or on one spot, count as one until the hand pauses: another button
 * may lie there by then. Each press also closes the phone's keyboard, which some phones leave open.
 */
export function calmHastyHands(document: Document): void {
  let last: { readonly button: Element; readonly event: MouseEvent } | null = null;
  document.addEventListener(
    'click',
    (event) => {
      const button = event.target instanceof Element ? event.target.closest('button') : null;
      if (!button) return;
      const isHasty = last !== null && event.timeStamp - last.event.timeStamp < SAME_PRESS_MS;
      if (last && isHasty && (button === last.button || isSameSpot(event, last.event))) {
        event.preventDefault();
        event.stopPropagation();
      }
      last = { button, event };
      if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
    },
    true,
  );
}

/** What is pressed by the keyboard has no spot, and no number of clicks. */
function isSameSpot(one: MouseEvent, other: MouseEvent): boolean {
  const distance = Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY);
  return one.detail > 0 && other.detail > 0 && distance < SAME_SPOT;
}
