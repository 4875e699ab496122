const SAME_PRESS_MS = 400;
const SAME_SPOT = 32;

interface Press {
  readonly button: Element;
  readonly event: MouseEvent;
}

/**
 * Presses that follow each other quickly on one button, or on one spot, count as one until the hand pauses: another button
 * may have taken the place of the first by then, or that of a field, since the focus moves the page. As the `ref` of a
 * region, or for a whole page.
 */
export function calmHastyHands(region: HTMLElement | Document | null): (() => void) | undefined {
  if (!region) return;
  let last: Press | null = null;
  let [touchBefore, touch]: (PointerEvent | null)[] = [null, null];
  const follow = (event: Event) => {
    if (event instanceof PointerEvent) [touchBefore, touch] = [touch, event];
  };
  const press = (event: Event) => {
    const button = event.target instanceof Element ? event.target.closest('button') : null;
    if (!button || !(event instanceof MouseEvent)) return;
    const isAgain =
      last !== null && isSoonAfter(last.event, event) && (button === last.button || isSamePlace(event, last));
    if (isAgain || (touchBefore && isSoonAfter(touchBefore, event) && hasSlippedAway(touchBefore, event))) {
      event.preventDefault();
      event.stopPropagation();
    }
    last = { button, event };
  };
  region.addEventListener('pointerdown', follow, true);
  region.addEventListener('click', press, true);
  return () => {
    region.removeEventListener('pointerdown', follow, true);
    region.removeEventListener('click', press, true);
  };
}

/** By the same hand, before it has seen what the last one did. */
export function isSoonAfter(last: Event, event: Event): boolean {
  return event.timeStamp - last.timeStamp < SAME_PRESS_MS;
}

/** What is pressed by the keyboard has no spot and no number of clicks, but the focus of the button that has gone. */
function isSamePlace(event: MouseEvent, { button, event: last }: Press): boolean {
  if (event.detail === 0 || last.detail === 0) return event.detail === last.detail && !button.isConnected;
  return isSameSpot(event, last);
}

/** Only of a field: who opens a list, or has just missed the button, may press it at once. */
function hasSlippedAway(touch: PointerEvent, event: MouseEvent): boolean {
  const { target, clientX, clientY } = touch;
  const isField = target instanceof Element && target.closest('label, input') !== null;
  const isThere = document.elementFromPoint(clientX, clientY) === target;
  return isField && event.detail > 0 && isSameSpot(event, touch) && !isThere;
}

export function isSameSpot(one: MouseEvent, other: MouseEvent): boolean {
  return Math.hypot(one.clientX - other.clientX, one.clientY - other.clientY) < SAME_SPOT;
}
