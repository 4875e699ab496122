import { type RefObject, useCallback, useEffect, useLayoutEffect, useRef } from 'react';
import { scrollerOf } from './seen-part.ts';
import { findRow, type RowId, type RowPlaces } from './visible-rows.ts';

interface Point {
  readonly x: number;
  readonly y: number;
}

interface HeldRow {
  /** Its place among the new rows. */
  readonly index: number;
  /** Where it was seen, in pixels from the top of the window. */
  readonly top: number;
  readonly byPointer: boolean;
}

export interface SteadyRows {
  /** Drawn wherever it lies; null: no row is under the hand, or none has moved. */
  readonly held: number | null;
  /** Until the hand comes back: the list may move as it likes. */
  letGo(): void;
  /** Of the rows that the page shows. */
  readonly lastId: RowId;
}

/**
 * While rows come, go and change places, the one under the pointer stays there, and so does the one with the focus when
 * the keyboard is used: a click must not hit another row than the one it was meant for. Where the list can't scroll far
 * enough, a gap makes up for it until the pointer leaves.
 */
export function useSteadyRows(
  list: RefObject<HTMLElement | null>,
  places: RowPlaces,
  rowId: RowId,
  askedFor: unknown,
): SteadyRows {
  const before = useRef({ places, rowId, askedFor });
  const pointer = useRef<Point | null>(null);
  const isAway = useRef(true);

  const lastId = useCallback<RowId>((index) => before.current.rowId(index), []);
  const letGo = useCallback(() => {
    pointer.current = null;
    isAway.current = true;
    if (list.current) closeGaps(list.current);
  }, [list]);

  useEffect(() => {
    const point = ({ target, clientX: x, clientY: y }: PointerEvent) => {
      if (target instanceof Node && list.current?.contains(target)) {
        pointer.current = { x, y };
        isAway.current = false;
      } else if (pointer.current) {
        pointer.current = null;
        if (list.current) closeGaps(list.current);
      }
    };
    const press = ({ target }: Event) => {
      pointer.current = null;
      if (target instanceof Node && list.current?.contains(target)) isAway.current = false;
    };
    /** A key that was pressed elsewhere may have led here. */
    const focus = (event: FocusEvent) => {
      if (event.target instanceof Element && event.target.matches(':focus-visible')) press(event);
    };
    document.addEventListener('pointermove', point, true);
    document.addEventListener('pointerdown', point, true);
    document.addEventListener('keydown', press, true);
    document.addEventListener('focusin', focus);
    return () => {
      document.removeEventListener('pointermove', point, true);
      document.removeEventListener('pointerdown', point, true);
      document.removeEventListener('keydown', press, true);
      document.removeEventListener('focusin', focus);
    };
  }, [list]);

  /** Read before the page changes: afterwards nothing tells where the row was. */
  const findHeld = (): HeldRow | null => {
    const element = list.current;
    const last = before.current;
    if (!element || isAway.current || last.places === places) return null;
    // Where nobody says what is asked for, another order of as many rows is what the host wanted to see.
    if (askedFor === undefined ? last.places.count === places.count : last.askedFor !== askedFor) return null;
    const listTop = element.getBoundingClientRect().top;
    const row = pointer.current
      ? last.places.at(pointer.current.y - listTop)
      : focusedRow(element, listTop, last.places);
    const index = row === null ? null : findRow(rowId, places.count, last.rowId(row), row);
    if (row === null || index === null) return null;
    return { index, top: listTop + last.places.top(row), byPointer: pointer.current !== null };
  };
  const held = findHeld();

  useLayoutEffect(() => {
    before.current = { places, rowId, askedFor };
    const element = list.current;
    if (!held || !element) return;
    const offBy = () => element.getBoundingClientRect().top + places.top(held.index) - held.top;
    scrollBy(element, offBy(), held.byPointer);
    // Its margin may have shared the room of its neighbour's.
    if (held.byPointer) scrollBy(element, offBy(), true);
  });
  return { held: held?.index ?? null, letGo, lastId };
}

/** Null: it has scrolled out of sight. */
function focusedRow(list: HTMLElement, listTop: number, places: RowPlaces): number | null {
  const { activeElement } = document;
  const row = list.contains(activeElement) ? activeElement?.closest<HTMLElement>('[data-row]') : null;
  if (!row) return null;
  const index = Number(row.dataset.row);
  const frame = scrollerOf(list).getBoundingClientRect();
  const top = listTop + places.top(index);
  return top >= frame.top && top < frame.bottom ? index : null;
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
