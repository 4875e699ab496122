import {
  type ComponentProps,
  type KeyboardEvent,
  type ReactNode,
  type Ref,
  type RefObject,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
} from 'react';
import { classNames } from './class-names.ts';
import { DrawnRows, type DrawnRowsProps, type RowFocus } from './drawn-rows.tsx';
import styles from './long-list.module.css';
import type { RowId, RowPlaces } from './visible-rows.ts';

export interface LongListHandle extends Pick<RowFocus, 'focusRow'> {
  scrollToTop(): void;
}

export interface LongListProps
  extends Omit<ComponentProps<'div'>, 'children' | 'ref'>,
    Pick<DrawnRowsProps, 'askedFor'> {
  readonly label: string;
  readonly places: RowPlaces;
  readonly rowId: RowId;
  /** The row that Tab leads to. */
  readonly current: number;
  /** Stays in view when it gets another place, unless the host has scrolled away from it; null: none. */
  readonly followed?: number | null;
  /** False: for now it may go out of view. */
  readonly follows?: boolean;
  /** Draws one `Choice`. */
  readonly row: (index: number, top: number) => ReactNode;
  /** Stays on top and scrolls sideways with the rows. Its height is to be the `scroll-padding-top` of the list. */
  readonly head?: ReactNode;
  /** A key leads to this row, which gets the focus next. */
  readonly onMove?: (index: number) => void;
  readonly ref?: Ref<LongListHandle>;
}

/** A list of any length to choose from, worked with by arrow keys. It scrolls in itself. */
export function LongList(props: LongListProps) {
  const {
    label,
    places,
    rowId,
    askedFor,
    current,
    followed = null,
    follows = true,
    row,
    head,
    onMove,
    onKeyDown,
    className,
    ref,
    ...rest
  } = props;
  const scroller = useRef<HTMLDivElement>(null);
  const rows = useRef<RowFocus>(null);
  useStayInView(scroller, followed === null ? null : places.top(followed), follows);
  useImperativeHandle(ref, () => ({
    focusRow: (index) => rows.current?.focusRow(index),
    scrollToTop() {
      rows.current?.letGo();
      scroller.current?.scrollTo({ top: 0 });
    },
  }));

  const keyDown = (event: KeyboardEvent<HTMLDivElement>) => {
    onKeyDown?.(event);
    const to = isRow(event.target) ? rowAfterKey(event, places.count) : null;
    if (to === null) return;
    event.preventDefault();
    onMove?.(to);
    rows.current?.focusRow(to);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the rows inside are what is worked with.
    <div ref={scroller} className={classNames(styles.scroller, className)} onKeyDown={keyDown} {...rest}>
      {head && <div className={styles.head}>{head}</div>}
      <DrawnRows
        ref={rows}
        role="listbox"
        aria-label={label}
        places={places}
        rowId={rowId}
        askedFor={askedFor}
        kept={current}
        row={row}
      />
    </div>
  );
}

/** Plain values, so that a row made with `memo` is drawn only when something of it is another. */
export interface ChoicePlace {
  readonly index: number;
  readonly count: number;
  readonly top: number;
  readonly chosen: boolean;
  /** The one that Tab leads to. */
  readonly current: boolean;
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

/** The place of the row that the key leads to; null: it leads to none. */
export function rowAfterKey(event: KeyboardEvent, count: number): number | null {
  const { key, target, defaultPrevented, ctrlKey, altKey, shiftKey, metaKey } = event;
  const from = rowOf(target);
  if (from === null || defaultPrevented || ctrlKey || altKey || shiftKey || metaKey) return null;
  const wanted: Readonly<Record<string, number>> = {
    ArrowUp: Math.max(0, from - 1),
    ArrowDown: Math.min(from + 1, count - 1),
    Home: 0,
    End: count - 1,
  };
  return wanted[key] ?? null;
}

/** Not a control inside one. */
export const isRow = (target: EventTarget): target is HTMLElement =>
  target instanceof HTMLElement && 'row' in target.dataset;

/** Only the list itself scrolls: the page around it stays where it is. */
function useStayInView(scroller: RefObject<HTMLElement | null>, place: number | null, follows: boolean): void {
  const before = useRef<number | null>(null);
  useLayoutEffect(() => {
    const last = before.current;
    const element = scroller.current;
    const row = place === null ? null : element?.querySelector<HTMLElement>('[aria-selected=true]');
    // While a hand holds the rows, it isn't at its place yet.
    const top = row?.offsetTop ?? null;
    before.current = top;
    if (!element || !row || top === null || top === last || !follows) return;
    const seen = element.scrollTop + element.clientHeight;
    if (last !== null && (last < element.scrollTop || last >= seen)) return;
    const bottom = top + row.offsetHeight;
    if (top < element.scrollTop) element.scrollTop = top;
    else if (bottom > seen) element.scrollTop = bottom - element.clientHeight;
  }, [scroller, place, follows]);
}
