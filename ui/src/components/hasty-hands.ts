const SAME_PRESS_MS = 400;
const SAME_SPOT = 32;

interface Press {
  readonly button: Element;
  readonly event: MouseEvent;
}

/**
 * Presses that follow each other quickly on one button, or on one spot, count as one until the hand pauses: another button
 * may have taken the place of the first by then. As the `ref` of a region, or for a whole page.
 */
export function calmHastyHands(region: HTMLElement | Document | null): (() => void) | undefined {
  if (!region) return;
  let last: Press | null = null;
  const press = (event: Event) => {
    const button = event.target instanceof Element ? event.target.closest('button') : null;
    if (!button || !(event instanceof MouseEvent)) return;
    const isHasty = last !== null && event.timeStamp - last.event.timeStamp < SAME_PRESS_MS;
    if (last && isHasty && (button === last.button || isSamePlace(event, last))) {
      event.preventDefault();
      event.stopPropagation();
    }
    last = { button, event };
  };
  region.addEventListener('click', press, true);
  return () => region.removeEventListener('click', press, true);
}

/** What is pressed by the keyboard has no spot and no number of clicks, but the focus of the button that has gone. */
function isSamePlace(event: MouseEvent, { button, event: last }: Press): boolean {
  if (event.detail === 0 || last.detail === 0) return event.detail === last.detail && !button.isConnected;
  return Math.hypot(event.clientX - last.clientX, event.clientY - last.clientY) < SAME_SPOT;
}
