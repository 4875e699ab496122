/** What scrolls the element. */
export function scrollerOf(element: Element): Element {
  const { parentElement } = element;
  if (!parentElement) return element;
  return getComputedStyle(parentElement).overflowY === 'visible' ? scrollerOf(parentElement) : parentElement;
}

/** Less than this is the rounding of the scroll position. */
const VISIBLE_PIXELS = 0.5;

/** Moves the rows up by so many pixels. With gaps also further than the list can scroll, until `closeGaps`. */
export function scrollBy(list: HTMLElement, distance: number, withGaps: boolean): void {
  if (Math.abs(distance) < VISIBLE_PIXELS) return;
  const scroller = scrollerOf(list);
  const above = gapAbove(list);
  const closing = Math.min(above, Math.max(0, distance));
  if (closing > 0) list.style.marginTop = `${above - closing}px`;
  const wanted = scroller.scrollTop + distance - closing;
  scroller.scrollTop = wanted;
  if (!withGaps || Math.abs(wanted - scroller.scrollTop) < VISIBLE_PIXELS) return;
  if (wanted < 0) {
    list.style.marginTop = `${above - wanted}px`;
    return;
  }
  // With more than it can hold, the scroller tells how high its content is.
  const { clientHeight } = scroller;
  list.style.marginBottom = `${clientHeight}px`;
  const content = scroller.scrollHeight - clientHeight;
  list.style.marginBottom = `${wanted + clientHeight - content}px`;
  scroller.scrollTop = wanted;
}

const gapAbove = (list: HTMLElement): number => Number.parseFloat(list.style.marginTop) || 0;

export function closeGaps(list: HTMLElement): void {
  const above = gapAbove(list);
  list.style.marginTop = '';
  list.style.marginBottom = '';
  if (above > 0) scrollerOf(list).scrollTop -= above;
}
