import { type ComponentProps, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import styles from './drawn-rows.module.css';
import { type RowPlaces, rowsToDraw } from './visible-rows.ts';

export interface DrawnRowsProps extends Omit<ComponentProps<'ul'>, 'children'> {
  readonly places: RowPlaces;
  /** Drawn wherever it lies; null: the row that holds the focus. */
  readonly kept: number | null;
  /** Draws one row: an element with `data-row={index}` and the style `{ top }`. */
  readonly row: (index: number, top: number) => ReactNode;
}

/** So far the list may move before its rows are looked at again. */
const STEP = 100;

/**
 * The rows of a long list that can be seen, wherever the list lies in what scrolls. When the row with the focus goes, the
 * focus goes on to the row that takes its place.
 */
export function DrawnRows({ places, kept, row, className, ...rest }: DrawnRowsProps) {
  const list = useRef<HTMLUListElement>(null);
  const [view, setView] = useState({ top: 0, height: innerHeight });
  useLayoutEffect(() => {
    const look = () => {
      const next = { top: -(list.current?.getBoundingClientRect().top ?? 0), height: innerHeight };
      setView((before) => (Math.abs(before.top - next.top) < STEP && before.height === next.height ? before : next));
    };
    look();
    const observer = new ResizeObserver(look);
    if (list.current) observer.observe(list.current);
    addEventListener('scroll', look, true);
    addEventListener('resize', look);
    addEventListener('toggle', look, true);
    return () => {
      observer.disconnect();
      removeEventListener('scroll', look, true);
      removeEventListener('resize', look);
      removeEventListener('toggle', look, true);
    };
  }, []);

  const [focusedRow, setFocusedRow] = useState<number | null>(null);
  const focused = useRef<FocusedControl | null>(null);
  useEffect(() => {
    // React tells nothing of a focus that moves while it changes the page.
    const note = ({ target }: FocusEvent) => {
      focused.current = focusedControl(list.current, target);
      setFocusedRow(focused.current && placeOf(focused.current.row));
    };
    document.addEventListener('focusin', note);
    return () => document.removeEventListener('focusin', note);
  }, []);
  useLayoutEffect(() => {
    const lost = focused.current;
    if (!lost || lost.element.isConnected || places.count === 0) return;
    focused.current = null;
    if (document.activeElement !== document.body) return;
    const next = list.current?.querySelector(`[data-row="${Math.min(placeOf(lost.row), places.count - 1)}"]`);
    if (next) controlsOf(next)[lost.control]?.focus();
  });

  return (
    <ul ref={list} className={`${styles.rows} ${className ?? ''}`} style={{ height: places.height }} {...rest}>
      {rowsToDraw(places, view, kept ?? focusedRow).map((index) => row(index, places.top(index)))}
    </ul>
  );
}

interface FocusedControl {
  readonly element: HTMLElement;
  readonly row: HTMLElement;
  /** Which one of its row. */
  readonly control: number;
}

function focusedControl(list: Element | null, element: EventTarget | null): FocusedControl | null {
  if (!(element instanceof HTMLElement) || !list?.contains(element)) return null;
  const row = element.closest<HTMLElement>('[data-row]');
  return row && { element, row, control: controlsOf(row).indexOf(element) };
}

/** A row that has gone still knows its last place. */
const placeOf = (row: HTMLElement): number => Number(row.dataset.row);

/** The row itself comes first when it can take the focus. */
function controlsOf(row: Element): readonly HTMLElement[] {
  const inside = row.querySelectorAll<HTMLElement>('button, input, select, [tabindex]');
  return row instanceof HTMLElement && row.hasAttribute('tabindex') ? [row, ...inside] : [...inside];
}
