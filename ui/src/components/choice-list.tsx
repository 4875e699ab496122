import { type ComponentProps, type KeyboardEvent, type ReactNode, useLayoutEffect, useRef } from 'react';
import styles from './choice-list.module.css';
import { classNames } from './class-names.ts';
import { DrawnRows } from './drawn-rows.tsx';
import type { RowPlaces } from './visible-rows.ts';

/** Plain values, so that a row made with `memo` is drawn only when something of it is another. */
export interface ChoicePlace {
  readonly index: number;
  readonly count: number;
  readonly top: number;
  readonly chosen: boolean;
  /** The one that Tab leads to. */
  readonly current: boolean;
}

export interface ChoiceListProps<Item> extends Omit<ComponentProps<'div'>, 'children'> {
  readonly label: string;
  readonly items: readonly Item[];
  readonly places: RowPlaces;
  /** Empty: none. */
  readonly chosenId: string;
  /** The choice follows the focus. */
  readonly onChoose: (id: string) => void;
  /** Draws a `Choice`. */
  readonly row: (item: Item, place: ChoicePlace) => ReactNode;
}

/** A long list in which one row is chosen, by a click or with the arrow keys. The chosen row stays in view when it moves. */
export function ChoiceList<Item extends { readonly id: string }>(props: ChoiceListProps<Item>) {
  const { label, items, places, chosenId, onChoose, row, className, onKeyDown, ...rest } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const chosen = items.findIndex(({ id }) => id === chosenId);
  const current = Math.max(0, chosen);
  const focusWanted = useRef(false);

  const choose = ({ target }: { readonly target: EventTarget }) => {
    const item = items[rowOf(target) ?? -1];
    if (item && item.id !== chosenId) onChoose(item.id);
  };
  const moveTo = (index: number) => {
    const item = items[Math.max(0, Math.min(index, items.length - 1))];
    if (!item) return;
    // It may not be drawn yet.
    focusWanted.current = true;
    onChoose(item.id);
    if (item.id === chosenId) focusChoice();
  };
  const focusChoice = () => {
    focusWanted.current = false;
    const element = scroller.current?.querySelector<HTMLElement>('[aria-selected=true]');
    element?.scrollIntoView({ block: 'nearest' });
    element?.focus({ preventScroll: true });
  };
  useLayoutEffect(() => {
    if (focusWanted.current) focusChoice();
  });
  useStayInView(scroller, places, chosen);

  const keyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    onKeyDown?.(event);
    const { key, target, defaultPrevented } = event;
    if (defaultPrevented || event.ctrlKey || event.altKey || event.shiftKey || event.metaKey) return;
    const from = rowOf(target);
    if (from === null || !isRow(target)) return;
    const rows: Readonly<Record<string, number>> = {
      ArrowUp: from - 1,
      ArrowDown: from + 1,
      Home: 0,
      End: items.length - 1,
    };
    const to = rows[key];
    if (to === undefined) return;
    event.preventDefault();
    moveTo(to);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the rows inside are what is worked with.
    <div
      ref={scroller}
      className={classNames(styles.scroller, className)}
      onKeyDown={keyDown}
      onFocus={choose}
      onClick={choose}
      {...rest}
    >
      <DrawnRows
        role="listbox"
        aria-label={label}
        places={places}
        kept={current}
        row={(index, top) => {
          const item = items[index];
          const place = { index, count: items.length, top, chosen: index === chosen, current: index === current };
          return item && row(item, place);
        }}
      />
    </div>
  );
}

export function Choice({ index, count, top, chosen, current, style, ...rest }: ChoicePlace & ComponentProps<'div'>) {
  return (
    <div
      role="option"
      data-row={index}
      tabIndex={current ? 0 : -1}
      aria-selected={chosen}
      aria-posinset={index + 1}
      aria-setsize={count}
      style={{ top, ...style }}
      {...rest}
    />
  );
}

/** The place of the row that an event comes from. */
export function rowOf(target: EventTarget): number | null {
  const row = target instanceof Element ? target.closest<HTMLElement>('[data-row]') : null;
  return row && Number(row.dataset.row);
}

export const isRow = (target: EventTarget): boolean => target instanceof HTMLElement && 'row' in target.dataset;

/** The chosen row is seen at first, and stays so when it is moved, unless the host has scrolled away from it. */
function useStayInView(scroller: { readonly current: HTMLElement | null }, places: RowPlaces, chosen: number): void {
  const before = useRef<number | null>(null);
  const top = chosen < 0 ? null : places.top(chosen);
  useLayoutEffect(() => {
    const last = before.current;
    before.current = top;
    const element = scroller.current;
    if (!element || top === null) return;
    const seen = element.scrollTop + element.clientHeight;
    if (last !== null && (last < element.scrollTop || last >= seen)) return;
    // Only the list itself: the page around it stays where it is.
    const row = element.querySelector<HTMLElement>('[aria-selected=true]');
    const bottom = top + (row?.offsetHeight ?? 0);
    if (top < element.scrollTop) element.scrollTop = top;
    else if (bottom > seen) element.scrollTop = bottom - element.clientHeight;
  }, [scroller, top]);
}
