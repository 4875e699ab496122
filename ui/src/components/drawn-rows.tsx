import {
  type ComponentProps,
  type MouseEvent,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import { classNames } from './class-names.ts';
import styles from './drawn-rows.module.css';
import { seenPartOf, useSeenPart } from './seen-part.ts';
import { useSteadyRows } from './steady-rows.ts';
import { findRow, heightOfRow, type RowId, type RowPlaces, rowsToDraw } from './visible-rows.ts';

export interface RowFocus {
  /**
   * Brings the row into view and gives it, or one of its controls, the focus: the first when none is named. Beyond the
   * ends: the first or the last row.
   */
  focusRow(index: number, control?: number): void;
  /** The list no longer keeps a row where it is, until the hand comes back to it. */
  letGo(): void;
}

export interface DrawnRowsProps extends Omit<ComponentProps<'ul'>, 'children' | 'ref'> {
  readonly places: RowPlaces;
  readonly rowId: RowId;
  /**
   * Stands for what the host wants to see, and in which order. Only with another one may the rows leave the hand, for which
   * `places` has to be another whenever the rows are.
   */
  readonly askedFor?: unknown;
  /** Drawn wherever it lies, as is the row that holds the focus; null: none. */
  readonly kept: number | null;
  /** Draws one row: an element with `data-row={index}` and the style `{ top }`. */
  readonly row: (index: number, top: number) => ReactNode;
  readonly ref?: Ref<RowFocus>;
}

/**
 * The rows of a long list that can be seen, wherever the list lies in what scrolls. The row under the hand stays where it
 * is when others come or go. When the row with the focus goes, the focus goes on to the row that takes its place.
 */
export function DrawnRows({ places, rowId, askedFor, kept, row, ref, className, ...rest }: DrawnRowsProps) {
  const list = useRef<HTMLUListElement>(null);
  const { shown, steady, letGo, lastId, hasJustCome } = useSteadyRows(list, places, rowId, askedFor);
  const seen = useSeenPart(list, shown.places);
  const [lastFocused, setLastFocused] = useState<{ readonly index: number; readonly id: string | undefined } | null>(
    null,
  );
  const focusedRow =
    lastFocused && (findRow(rowId, places.count, lastFocused.id, lastFocused.index) ?? lastFocused.index);
  const pressedAt = useRef(0);
  const firstClicked = useRef<string | undefined>(undefined);
  const focused = useRef<FocusedControl | null>(null);
  const drawnRow = (index: number) => list.current?.querySelector<HTMLElement>(`[data-row="${index}"]`);

  useImperativeHandle(ref, () => ({
    letGo() {
      letGo();
      setLastFocused((last) => last && { index: last.index, id: undefined });
    },
    focusRow(index, control = 0) {
      const wanted = Math.max(0, Math.min(index, places.count - 1));
      focused.current = null;
      flushSync(() => setLastFocused({ index: wanted, id: rowId(wanted) }));
      const element = drawnRow(wanted);
      element?.scrollIntoView({ block: 'nearest' });
      const target = element?.hasAttribute('tabindex') ? element : element && controlsOf(element)[control];
      target?.focus({ preventScroll: true });
    },
  }));
  useEffect(() => {
    // React tells nothing of a focus that moves while it changes the page.
    const note = ({ target }: FocusEvent) => {
      focused.current = focusedControl(list.current, target);
      const index = focused.current && placeOf(focused.current.row);
      const id = index === null ? undefined : lastId(index);
      setLastFocused((last) => {
        if (index === null) return null;
        return last?.index === index && last.id === id ? last : { index, id };
      });
    };
    document.addEventListener('focusin', note);
    return () => document.removeEventListener('focusin', note);
  }, [lastId]);
  useEffect(() => {
    const lost = focused.current;
    if (!lost || lost.element.isConnected || !list.current || places.count === 0) return;
    focused.current = null;
    if (document.activeElement !== document.body) return;
    const { top, height } = seenPartOf(list.current);
    const next = drawnRow(Math.max(places.at(top), Math.min(placeOf(lost.row), places.at(top + height))));
    // Often the mouse is being pressed: what lies under it must stay there.
    if (next?.hasAttribute('tabindex')) next.focus({ preventScroll: true });
    else if (next) controlsOf(next)[lost.control]?.focus({ preventScroll: true });
  });

  const rowUnder = ({ target }: MouseEvent) => {
    const row = target instanceof Element ? target.closest<HTMLElement>('[data-row]') : null;
    return row ? rowId(placeOf(row)) : undefined;
  };
  /** What is pressed in the menu of a row comes by here, too. */
  const isOfMenu = ({ target }: MouseEvent) => target instanceof Node && !list.current?.contains(target);
  /** Nobody has aimed at a row that has just come there. */
  const guardPress = (event: MouseEvent) => {
    const press = event.nativeEvent as PointerEvent;
    const isMeant = isOfKey(press) || isOfMenu(event) || !hasJustCome(rowUnder(event), press, pressedAt.current);
    if (!isMeant) event.stopPropagation();
    return isMeant;
  };
  /** The second click of a double-click is meant for the row of the first, which may have gone. */
  const guardClick = (event: MouseEvent) => {
    if (isOfMenu(event)) return;
    const id = guardPress(event) ? rowUnder(event) : undefined;
    if (event.detail < 2) firstClicked.current = id;
    else if (id !== firstClicked.current) event.stopPropagation();
  };
  const placeOfRow = (index: number | null) => (index === null ? null : shown.placeOf(index));
  return (
    <ul
      ref={list}
      className={classNames(styles.rows, className)}
      style={{ height: shown.places.height }}
      onPointerDownCapture={({ timeStamp }) => {
        pressedAt.current = timeStamp;
      }}
      onClickCapture={guardClick}
      onDoubleClickCapture={guardClick}
      onContextMenuCapture={guardPress}
      {...rest}
    >
      {rowsToDraw(shown.places, seen, [placeOfRow(kept), placeOfRow(focusedRow), steady]).map((place) => {
        const index = shown.rowAt(place);
        const top = shown.places.top(place);
        if (index !== null) return row(index, top);
        return (
          <div
            key={`empty ${place}`}
            aria-hidden
            className={styles.empty}
            style={{ top, height: heightOfRow(shown.places, place) }}
          />
        );
      })}
    </ul>
  );
}

/** The browser reports the Menu key as a mouse without a button. */
const isOfKey = ({ pointerType, button }: PointerEvent) => !pointerType || (pointerType === 'mouse' && button === -1);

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

export const controlsOf = (row: Element): readonly HTMLElement[] => [
  ...row.querySelectorAll<HTMLElement>('button, input, select, [tabindex]'),
];
