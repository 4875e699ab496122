import {
  type ReactNode,
  type Ref,
  useCallback,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import { classNames } from './class-names.ts';
import styles from './long-list.module.css';
import { type RowPlaces, rowsToDraw } from './visible-rows.ts';

export interface LongListHandle {
  /** Brings the row into view and gives it the focus. Beyond the ends: the first or the last one. */
  focusRow(index: number): void;
  scrollToTop(): void;
}

export interface LongListProps {
  readonly label: string;
  readonly places: RowPlaces;
  /** The row that Tab leads to: drawn wherever it lies. */
  readonly current: number;
  /**
   * Draws one row: an element with `role="option"`, `data-row={index}`, `tabIndex`, `aria-posinset={index + 1}`,
   * `aria-setsize` and the style `{ top }`.
   */
  readonly row: (index: number, top: number) => ReactNode;
  /** Stays on top and scrolls sideways with the rows. */
  readonly head?: ReactNode;
  /** How far it is scrolled down. */
  readonly onScroll?: (top: number) => void;
  readonly className?: string | undefined;
  readonly ref?: Ref<LongListHandle>;
}

/**
 * A list of any length that draws only the rows that can be seen. When the row with the focus goes, the focus goes on to
 * the one that takes its place.
 */
export function LongList({ label, places, current, row, head, onScroll, className, ref }: LongListProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const list = useRef<HTMLDivElement>(null);
  const [view, setView] = useState({ top: 0, height: 0 });
  const [focused, setFocused] = useState<number | null>(null);
  const lastFocus = useRef<{ readonly element: Element; readonly row: number } | null>(null);

  const look = useCallback(() => {
    const element = scroller.current;
    if (!element) return;
    const { scrollTop: top, clientHeight: height } = element;
    setView((before) => (before.top === top && before.height === height ? before : { top, height }));
  }, []);
  useLayoutEffect(() => {
    look();
    const observer = new ResizeObserver(look);
    if (scroller.current) observer.observe(scroller.current);
    return () => observer.disconnect();
  }, [look]);

  const focusRow = (index: number) => {
    const wanted = Math.max(0, Math.min(index, places.count - 1));
    flushSync(() => setFocused(wanted));
    const element = list.current?.querySelector<HTMLElement>(`[data-row="${wanted}"]`);
    // The head lies over the rows that scroll below it.
    if (element) element.style.scrollMarginTop = `${list.current?.offsetTop ?? 0}px`;
    element?.scrollIntoView({ block: 'nearest' });
    element?.focus({ preventScroll: true });
  };
  useImperativeHandle(ref, () => ({ focusRow, scrollToTop: () => void scroller.current?.scrollTo({ top: 0 }) }));
  useEffect(() => {
    const lost = lastFocus.current;
    if (!lost || lost.element.isConnected) return;
    lastFocus.current = null;
    if (document.activeElement !== document.body || places.count === 0) return;
    const { scrollTop = 0, clientHeight = 0 } = scroller.current ?? {};
    focusRow(Math.max(places.at(scrollTop), Math.min(lost.row, places.at(scrollTop + clientHeight) - 1)));
  });

  return (
    <div
      ref={scroller}
      className={classNames(styles.scroller, className)}
      onScroll={(event) => {
        look();
        onScroll?.(event.currentTarget.scrollTop);
      }}
    >
      {head && <div className={styles.head}>{head}</div>}
      <div
        ref={list}
        role="listbox"
        aria-label={label}
        className={styles.list}
        style={{ height: places.height }}
        onFocus={({ target }) => {
          const place = rowOf(target);
          setFocused(place);
          lastFocus.current = place === null ? null : { element: target, row: place };
        }}
        onBlur={() => setFocused(null)}
      >
        {rowsToDraw(places, view, focused ?? current).map((index) => row(index, places.top(index)))}
      </div>
    </div>
  );
}

/** The place of the row that an event comes from. */
export function rowOf(target: EventTarget): number | null {
  const row = target instanceof Element ? target.closest<HTMLElement>('[data-row]') : null;
  return row && Number(row.dataset.row);
}
