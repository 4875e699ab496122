import type { ControllerItem } from '../../../../src/remote/host-controller.ts';
import { followHand, JUST_NOW_MS, SURPRISE_MS } from '../../components/hand-at-work.ts';
import { asTheyAre, holdRows } from '../../components/held-rows.ts';
import { closeGaps, scrollBy } from '../../components/scroll-gaps.ts';
import { evenRows } from '../../components/visible-rows.ts';
import { isSameItem } from './meant.ts';

interface Row {
  /** Null: it has gone, and its place is empty. */
  readonly item: ControllerItem | null;
  readonly element: HTMLElement;
}

export interface KeptRows {
  show(items: readonly ControllerItem[]): void;
  /** Runs what may move the rows. */
  whileMoving(change: () => void): void;
  /** Whoever taps it now may have aimed at another one. The keyboard presses what it means. */
  hasJustMoved(row: HTMLElement, press: MouseEvent): boolean;
}

/**
 * Fills the list; `empty` stands in it when there is nothing else. What stays the same keeps its element. While a hand is at
 * work there all rows hold still: whoever has gone leaves his place empty until it rests.
 */
export function keptRows(list: HTMLElement, empty: string, draw: (item: ControllerItem) => HTMLElement): KeptRows {
  const note = document.createElement('li');
  note.className = 'empty';
  note.textContent = empty;
  let rows = new Map<string, Row>();
  let items: readonly ControllerItem[] = [];
  let shown = asTheyAre(evenRows(0, 1), () => undefined);
  /** Until when nobody can know that the row has moved. */
  const moves = new WeakMap<Element, number>();
  /** Old browsers tell only of the click. */
  let pressedAt = Infinity;
  list.addEventListener('pointerdown', ({ timeStamp }) => {
    pressedAt = timeStamp;
  });

  const render = (isHeld: boolean) => {
    const current = items;
    const [places, idOf] = [evenRows(current.length, 1), (row: number) => current[row]?.id];
    shown = isHeld ? holdRows(shown, places, idOf, true) : asTheyAre(places, idOf);
    const { idAt, rowAt } = shown;
    const known = rows;
    rows = new Map(
      Array.from({ length: shown.places.count }, (_, place) => {
        const id = idAt(place) ?? '';
        const item = current[rowAt(place) ?? -1] ?? null;
        const row = known.get(id);
        if (row && (row.item === item || isSameItem(row.item, item))) return [id, row];
        return [id, { item, element: item ? draw(item) : emptyPlace(row?.element.offsetHeight ?? 0) }];
      }),
    );
    const elements = rows.size === 0 ? [note] : [...rows.values()].map(({ element }) => element);
    for (const element of [...list.children]) if (!elements.includes(element as HTMLElement)) element.remove();
    // Moving an element would end a press on it.
    elements.forEach((element, place) => {
      const other = list.children[place];
      if (other !== element) list.insertBefore(element, other ?? null);
    });
    // Who has come or gone meanwhile is shown once the hand has rested again.
    if (shown.places !== places) hand.lookAgain();
  };
  const whileMoving = (change: () => void) => {
    const topOf = (row: Element) => row.getBoundingClientRect().top;
    const tops = new Map([...rows.values()].map(({ element }) => [element, topOf(element)]));
    change();
    if (tops.size === 0) return;
    const left = hand.forgotten();
    for (const { element } of rows.values()) {
      const { top, bottom } = element.getBoundingClientRect();
      if (Math.abs(top - (tops.get(element) ?? Infinity)) <= 1) continue;
      const isSurprise = left !== null && top <= left.y && left.y < bottom;
      moves.set(element, performance.now() + (isSurprise ? SURPRISE_MS : JUST_NOW_MS));
    }
  };
  const hand = followHand(() => list, {
    rests(point) {
      const under = point
        ? [...rows.values()].find(({ element }) => element.getBoundingClientRect().bottom > point.y)
        : undefined;
      // Where the one under the hand has gone, the list closes up whole, and begins where it always does.
      const pointed = under?.item ? under.element : null;
      const top = pointed?.getBoundingClientRect().top ?? 0;
      whileMoving(() => {
        render(false);
        if (!hand.isThere() || !pointed) closeGaps(list);
        if (pointed) scrollBy(list, pointed.getBoundingClientRect().top - top, hand.isThere());
      });
    },
    stirs() {},
  });
  return {
    show(next) {
      if (hand.forgotten() && next.length < items.length) closeGaps(list);
      items = next;
      render(hand.isNear());
    },
    whileMoving,
    hasJustMoved(row, { detail, timeStamp }) {
      const decidedAt = Math.min(pressedAt, timeStamp);
      pressedAt = Infinity;
      return detail > 0 && decidedAt < (moves.get(row) ?? 0);
    },
  };
}

function emptyPlace(height: number): HTMLElement {
  const place = document.createElement('li');
  place.className = 'gone';
  place.style.height = `${height}px`;
  place.setAttribute('aria-hidden', 'true');
  return place;
}
