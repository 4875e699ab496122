import { type ComponentProps, type ReactNode, type Ref, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { classNames } from './class-names.ts';
import styles from './drawn-rows.module.css';
import { seenPartOf, useSeenPart } from './seen-part.ts';
import { type RowPlaces, rowsToDraw } from './visible-rows.ts';

export interface RowFocus {
  /** Brings the row, or its first control, into view and gives it the focus. Beyond the ends: the first or the last one. */
  focusRow(index: number): void;
}

export interface DrawnRowsProps extends Omit<ComponentProps<'ul'>, 'children' | 'ref'> {
  readonly places: RowPlaces;
  /** Drawn wherever it lies, as is the row that holds the focus; null: none. */
  readonly kept: number | null;
  /** Draws one row: an element with `data-row={index}` and the style `{ top }`. */
  readonly row: (index: number, top: number) => ReactNode;
  readonly ref?: Ref<RowFocus>;
}

/**
 * The rows of a long list that can be seen, wherever the list lies in what scrolls. When the row with the focus goes, the
 * focus goes on to the row that takes its place.
 */
export function DrawnRows({ places, kept, row, ref, className, ...rest }: DrawnRowsProps) {
  const list = useRef<HTMLUListElement>(null);
  const seen = useSeenPart(list, places);
  const [focusedRow, setFocusedRow] = useState<number | null>(null);
  const focused = useRef<FocusedControl | null>(null);
  const drawnRow = (index: number) => list.current?.querySelector<HTMLElement>(`[data-row="${index}"]`);

  useImperativeHandle(ref, () => ({
    focusRow(index) {
      const wanted = Math.max(0, Math.min(index, places.count - 1));
      focused.current = null;
      flushSync(() => setFocusedRow(wanted));
      const element = drawnRow(wanted);
      element?.scrollIntoView({ block: 'nearest' });
      const target = element?.hasAttribute('tabindex') ? element : element && controlsOf(element)[0];
      target?.focus({ preventScroll: true });
    },
  }));
  useEffect(() => {
    // React tells nothing of a focus that moves while it changes the page.
    const note = ({ target }: FocusEvent) => {
      focused.current = focusedControl(list.current, target);
      setFocusedRow(focused.current && placeOf(focused.current.row));
    };
    document.addEventListener('focusin', note);
    return () => document.removeEventListener('focusin', note);
  }, []);
  useEffect(() => {
    const lost = focused.current;
    if (!lost || lost.element.isConnected || !list.current || places.count === 0) return;
    focused.current = null;
    if (document.activeElement !== document.body) return;
    const { top, height } = seenPartOf(list.current);
    const next = drawnRow(Math.max(places.at(top), Math.min(placeOf(lost.row), places.at(top + height))));
    if (next?.hasAttribute('tabindex')) next.focus();
    else if (next) controlsOf(next)[lost.control]?.focus();
  });

  return (
    <ul ref={list} className={classNames(styles.rows, className)} style={{ height: places.height }} {...rest}>
      {rowsToDraw(places, seen, [kept, focusedRow]).map((index) => row(index, places.top(index)))}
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

const controlsOf = (row: Element): readonly HTMLElement[] => [
  ...row.querySelectorAll<HTMLElement>('button, input, select, [tabindex]'),
];
