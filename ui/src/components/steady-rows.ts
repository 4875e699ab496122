import { type RefObject, useCallback, useEffect, useLayoutEffect, useReducer, useRef } from 'react';
import { flushSync } from 'react-dom';
import { followHand, type Hand, JUST_NOW_MS, type Point, SURPRISE_MS } from './hand-at-work.ts';
import { asTheyAre, holdRows, type ShownRows } from './held-rows.ts';
import { closeGaps, scrollBy, scrollerOf } from './scroll-gaps.ts';
import { seenPartOf } from './seen-part.ts';
import { heightOfRow, type RowId, type RowPlaces } from './visible-rows.ts';

interface SeenRows {
  readonly shown: ShownRows;
  /** Where they would be without a hand. */
  readonly places: RowPlaces;
  readonly askedFor: unknown;
  /** Of the list in the window; null: where it is now. */
  readonly top: number | null;
}

interface SteadyPlace {
  /** Among the new ones; their number stands for the end of the list. */
  readonly place: number;
  /** Where it was seen, in pixels from the top of the window. */
  readonly top: number;
}

interface Move {
  /** Before the rows moved. */
  readonly seen: SeenRows;
  readonly at: number;
  /** For so long a mouse can't know of it. */
  readonly unknownFor: number;
  /** Where the mouse had been left; null: it is in use. */
  readonly left: Point | null;
}

export interface SteadyRows {
  readonly shown: ShownRows;
  /** A place to draw wherever it lies; null: none. */
  readonly steady: number | null;
  /** Until the hand comes back: the list may move as it likes. */
  letGo(): void;
  /** Of the rows that the page shows. */
  readonly lastId: RowId;
  /** Another one was seen there until now, which the hand couldn't know when it pressed. A click comes later. */
  hasJustCome(id: string | undefined, press: PointerEvent, pressedAt: number): boolean;
}

/** Nobody sees rows move and begins to do something about it any sooner. */
const REACTION_MS = 250;

/**
 * While a hand is at work in a list all rows hold still: a click must not hit another one than it was meant for. Whoever has
 * gone leaves his place empty. When the hand rests, the rows close up around the one under it; otherwise around the one
 * with the focus while the keyboard is used, or the first in sight of a list that was scrolled. Where the list can't scroll
 * far enough, a gap makes up for it until the hand leaves.
 */
export function useSteadyRows(
  list: RefObject<HTMLElement | null>,
  places: RowPlaces,
  rowId: RowId,
  askedFor: unknown,
): SteadyRows {
  const before = useRef<SeenRows>({ shown: asTheyAre(places, rowId), places, askedFor, top: null });
  const hand = useRef<Hand | null>(null);
  const isAway = useRef(true);
  /** The hand lets the rows move; `point`: around the one that is there. */
  const rested = useRef<{ readonly point: Point | null } | null>(null);
  const moves = useRef<readonly Move[]>([]);
  const [, drawAnew] = useReducer((count: number) => count + 1, 0);

  const lastId = useCallback<RowId>((row) => {
    const { shown } = before.current;
    const place = shown.placeOf(row);
    return place === null ? undefined : shown.idAt(place);
  }, []);
  const letGo = useCallback(() => {
    hand.current?.letGo();
    isAway.current = true;
  }, []);

  useEffect(() => {
    hand.current = followHand(() => list.current, {
      rests(point) {
        isAway.current = false;
        const { shown, places } = before.current;
        if (shown.places !== places) {
          rested.current = { point };
          drawAnew();
        } else if (list.current && !hand.current?.isThere()) closeGaps(list.current);
      },
      stirs() {
        const last = moves.current.at(-1);
        if (!last || performance.now() - last.at > REACTION_MS) return;
        before.current = last.seen;
        // The click may come at once.
        flushSync(drawAnew);
      },
    });
    const worksHere = ({ target }: Event) => {
      if (target instanceof Node && list.current?.contains(target)) isAway.current = false;
    };
    /** A key that was pressed elsewhere may have led here. */
    const focus = (event: FocusEvent) => {
      if (event.target instanceof Element && event.target.matches(':focus-visible')) worksHere(event);
    };
    document.addEventListener('keydown', worksHere, true);
    document.addEventListener('focusin', focus);
    return () => {
      hand.current?.unfollow();
      document.removeEventListener('keydown', worksHere, true);
      document.removeEventListener('focusin', focus);
    };
  }, [list]);

  const last = before.current;
  const isWanted = last.askedFor !== askedFor;
  const isHeld = !isWanted && !rested.current && (hand.current?.isNear() ?? false);
  /** A hand at a list below may be on its way here: neither list can make room for the other. */
  const held = () =>
    last.places === places ? last.shown : holdRows(last.shown, places, rowId, !hand.current?.point()?.isBelow);
  const shown = isHeld ? held() : asTheyAre(places, rowId);
  const hasMoved = shown.places !== last.shown.places || last.top !== null;
  // Read before the page changes: afterwards nothing tells where the rows were.
  const listTop = hasMoved ? (last.top ?? list.current?.getBoundingClientRect().top ?? null) : null;

  const findSteady = (): SteadyPlace | null => {
    const element = list.current;
    if (!element || listTop === null || isWanted) return null;
    const { places: seen } = last.shown;
    const point = rested.current ? rested.current.point : hand.current?.point();
    if (point?.isBelow) return { place: shown.places.count, top: listTop + seen.height };
    if (isHeld) return { place: 0, top: listTop };
    // Where nobody says what is asked for, another order of as many rows is what the host wanted to see.
    if (!point && askedFor === undefined && seen.count === places.count) return null;
    // Whoever the hand has rested on has gone: the list closes up whole, and begins where it always does.
    if (rested.current && point && last.shown.rowAt(seen.at(point.y - listTop)) === null) return null;
    const place = point
      ? seen.at(point.y - listTop)
      : placeToKeep(element, listTop, seen, { hasFocus: !isAway.current, isScrolled: askedFor !== undefined });
    const row = place === null ? null : nextRow(held(), place);
    return place === null || row === null ? null : { place: row, top: listTop + seen.top(place) };
  };
  const steady = findSteady();

  useLayoutEffect(() => {
    const isThere = hand.current?.isThere() ?? false;
    const hasRested = rested.current !== null;
    rested.current = null;
    before.current = { shown, places, askedFor, top: null };
    const element = list.current;
    if (element && (shown.places !== places || last.shown.places !== last.places)) keepHeights(element, shown, places);
    if (!hasMoved || !element) return;
    if (shown.places !== places) hand.current?.lookAgain();
    if (hasRested && (!isThere || !steady)) closeGaps(element);
    if (steady) {
      const offBy = () => element.getBoundingClientRect().top + shown.places.top(steady.place) - steady.top;
      scrollBy(element, offBy(), isThere);
      // Its margin may have shared the room of its neighbour's.
      if (isThere) scrollBy(element, offBy(), true);
    }
    const now = performance.now();
    const seen = { ...last, top: listTop };
    const left = hand.current?.forgotten() ?? null;
    // The rows close up by themselves then, and the gap with them.
    if (left && shown.places.count < last.shown.places.count) closeGaps(element);
    const unknownFor = isThere || left ? JUST_NOW_MS : 0;
    const recent = moves.current.filter(({ at }) => now - at < SURPRISE_MS);
    moves.current = isWanted
      ? []
      : shown.places !== places || !haveMoved(element, seen, shown)
        ? recent
        : [...recent, { seen, at: now, unknownFor, left }];
  });
  return {
    shown,
    steady: steady?.place ?? null,
    letGo,
    lastId,
    hasJustCome: (id, { clientY, pointerType }, pressedAt) =>
      moves.current.some(({ seen: { shown, top }, at, unknownFor, left }) => {
        const offset = clientY - (top ?? 0);
        const isThere = offset >= 0 && offset < shown.places.height;
        const wasLeftThere = left !== null && shown.places.at(left.y - (top ?? 0)) === shown.places.at(offset);
        return (
          pressedAt - at < (pointerType === 'touch' ? JUST_NOW_MS : wasLeftThere ? SURPRISE_MS : unknownFor) &&
          isThere &&
          shown.idAt(shown.places.at(offset)) !== id
        );
      }),
  };
}

/** Somebody who was in sight stands elsewhere, or has gone. The places are others also when only a clock has gone on. */
function haveMoved(list: HTMLElement, { shown: before, top: topBefore }: SeenRows, now: ShownRows): boolean {
  const { top, height } = seenPartOf(list);
  const lowered = list.getBoundingClientRect().top - (topBefore ?? 0);
  const last = before.places.at(top + lowered + height);
  for (let place = before.places.at(top + lowered); place <= last; place += 1) {
    const offset = before.places.top(place) - lowered;
    const placeNow = now.places.at(offset + 1);
    if (now.idAt(placeNow) !== before.idAt(place) || Math.abs(now.places.top(placeNow) - offset) > 1) return true;
  }
  return false;
}

/** A row that has become higher shows no more than before while its place is held. */
function keepHeights(list: HTMLElement, { places: seen, placeOf }: ShownRows, places: RowPlaces): void {
  for (const row of list.querySelectorAll<HTMLElement>('[data-row]')) {
    const place = seen === places ? null : placeOf(Number(row.dataset.row));
    row.style.maxHeight = place === null ? '' : `${heightOfRow(seen, place)}px`;
    row.style.overflow = place === null ? '' : 'clip';
  }
}

/** Whoever is at this place, or comes there when it is empty or its row has gone elsewhere; null: nobody. */
function nextRow({ places, rowAt }: ShownRows, place: number): number | null {
  let found: number | null = null;
  for (let at = place; at < places.count; at += 1) {
    const row = rowAt(at);
    if (row !== null && found !== null && row > found) return found;
    found = row ?? found;
  }
  return found;
}

/** Of the row with the focus, or else the first of a list that was scrolled; null: neither can be seen. */
function placeToKeep(
  list: HTMLElement,
  listTop: number,
  places: RowPlaces,
  { hasFocus, isScrolled }: { readonly hasFocus: boolean; readonly isScrolled: boolean },
): number | null {
  const { activeElement } = document;
  const focused = hasFocus && list.contains(activeElement) ? activeElement?.closest('[data-row]') : null;
  const frame = scrollerOf(list).getBoundingClientRect();
  if (!focused) return isScrolled && listTop < frame.top ? places.at(frame.top - listTop) : null;
  const { top } = focused.getBoundingClientRect();
  return top >= frame.top && top < frame.bottom ? places.at(top - listTop + 1) : null;
}
