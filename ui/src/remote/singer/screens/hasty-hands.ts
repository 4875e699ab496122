const SAME_PRESS_MS = 400;
const SAME_SPOT = 32;

/**
 * Presses that follow each other quickly on one spot count as one, until the hand pauses: another button may lie there by
 * then. Each button also closes the phone's keyboard, which some phones leave open.
 */
export function calmHastyHands(document: Document): void {
  let last = { timeStamp: Number.NEGATIVE_INFINITY, clientX: 0, clientY: 0 };
  document.addEventListener(
    'click',
    (event) => {
      if (!(event.target instanceof Element && event.target.closest('button'))) return;
      const { timeStamp, clientX, clientY } = event;
      const isSameSpot = Math.hypot(clientX - last.clientX, clientY - last.clientY) < SAME_SPOT;
      if (isSameSpot && timeStamp - last.timeStamp < SAME_PRESS_MS) {
        event.preventDefault();
        event.stopPropagation();
      }
      last = { timeStamp, clientX, clientY };
      if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
    },
    true,
  );
}
