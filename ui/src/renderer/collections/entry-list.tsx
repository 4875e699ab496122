import {
  createContext,
  type FocusEvent,
  type KeyboardEvent,
  type ReactNode,
  useContext,
  useRef,
  useState,
} from 'react';
import { classNames } from '../../components/class-names.ts';
import { controlsOf, DrawnRows, type DrawnRowsProps, type RowFocus } from '../../components/drawn-rows.tsx';
import { rowAfterKey, rowOf } from '../../components/long-list.tsx';
import { SteadyButton, type SteadyButtonProps } from '../../components/steady-button.tsx';
import { evenRows, findRow, type RowPlaces } from '../../components/visible-rows.ts';
import styles from './entry-list.module.css';

export const ENTRY_HEIGHT = 46;
/** Of one that has only a title. */
export const SINGLE_ENTRY_HEIGHT = 40;

interface EntryListProps<Item> extends Pick<DrawnRowsProps, 'askedFor'> {
  readonly label?: string | undefined;
  readonly items: readonly Item[];
  readonly idOf: (item: Item) => string;
  /** The row that Tab leads to from outside; the one that was worked with last when none is named. */
  readonly chosenId?: string | undefined;
  /** When some rows are higher than the others. */
  readonly places?: RowPlaces | undefined;
  readonly children: (item: Item) => ReactNode;
}

/** Whether Tab leads into the row: otherwise a long list would lie between the host and all that follows it. */
const InCurrentRow = createContext(true);

/** Rows of any number with controls in them: arrow keys lead from row to row, Tab through the controls of one. */
export function EntryList<Item>({ label, items, idOf, askedFor, chosenId, places, children }: EntryListProps<Item>) {
  const rows = useRef<RowFocus>(null);
  const [last, setLast] = useState<{ readonly id: string | undefined; readonly index: number }>({
    id: undefined,
    index: 0,
  });
  const rowId = (index: number) => {
    const item = items[index];
    return item && idOf(item);
  };
  const placeOf = (id: string | undefined) => findRow(rowId, items.length, id, Math.min(last.index, items.length - 1));
  const current = placeOf(last.id) ?? placeOf(chosenId) ?? Math.min(last.index, items.length - 1);

  const takeFocus = ({ target }: FocusEvent) => {
    const index = rowOf(target);
    if (index !== null) setLast({ id: rowId(index), index });
  };
  const loseFocus = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (chosenId !== undefined && !currentTarget.contains(relatedTarget)) setLast({ id: undefined, index: 0 });
  };
  const keyDown = (event: KeyboardEvent) => {
    const { target } = event;
    const row = target instanceof HTMLButtonElement ? target.closest('[data-row]') : null;
    const to = row && rowAfterKey(event, items.length);
    if (!row || to === null) return;
    event.preventDefault();
    rows.current?.focusRow(to, controlsOf(row).indexOf(target as HTMLElement));
  };
  return (
    <DrawnRows
      ref={rows}
      aria-label={label}
      places={places ?? evenRows(items.length, ENTRY_HEIGHT)}
      rowId={rowId}
      askedFor={askedFor}
      kept={current}
      onFocus={takeFocus}
      onBlur={loseFocus}
      onKeyDown={keyDown}
      row={(index, top) => {
        const item = items[index];
        return (
          item && (
            <li key={idOf(item)} data-row={index} aria-posinset={index + 1} aria-setsize={items.length} style={{ top }}>
              <InCurrentRow value={index === current}>{children(item)}</InCurrentRow>
            </li>
          )
        );
      }}
    />
  );
}

export interface EntryTextProps {
  readonly title: string;
  /** Good news beside the title. */
  readonly remark?: string;
  /** Of people: they give way when the row is narrow. */
  readonly names: readonly string[];
  /** Never cut. */
  readonly facts: readonly string[];
  /** Takes a line of its own where the row is narrow. Only for rows that may grow. */
  readonly more?: string;
}

interface EntryProps extends EntryTextProps {
  readonly className?: string | false | undefined;
  /** What can be done with it. */
  readonly children?: ReactNode;
}

/** What it is, one line about it, and what can be done with it. */
export function Entry({ className, children, ...text }: EntryProps) {
  const isSingle = text.names.length + text.facts.length === 0;
  return (
    <div className={classNames(styles.entry, isSingle && styles.single, className)}>
      <EntryText {...text} />
      {children}
    </div>
  );
}

/** One of several, of which one is open. */
export function EntryToggle({ pressed, onClick, ...text }: EntryTextProps & EntryToggleProps) {
  return (
    <button type="button" className={styles.entry} tabIndex={useTabIndex()} aria-pressed={pressed} onClick={onClick}>
      <EntryText {...text} />
    </button>
  );
}

interface EntryToggleProps {
  readonly pressed: boolean;
  readonly onClick: () => void;
}

/** A word that stands in every row. */
export function EntryButton(props: SteadyButtonProps) {
  return <SteadyButton tone="quiet" tabIndex={useTabIndex()} {...props} />;
}

const useTabIndex = (): number => (useContext(InCurrentRow) ? 0 : -1);

function EntryText({ title, remark, names, facts, more }: EntryTextProps) {
  return (
    <>
      <strong dir="auto" title={title}>
        {title}
        {remark && (
          <>
            {' · '}
            <span className={styles.remark}>{remark}</span>
          </>
        )}
      </strong>
      {names.length + facts.length > 0 && (
        <span className={styles.about} title={[...names, ...facts].join(' · ')}>
          {names.map((name, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a singer and an artist, always in this order.
            <Name key={index} name={name} isFirst={index === 0} />
          ))}
          {facts.length > 0 && <span>{`${names.length > 0 ? ' · ' : ''}${facts.join(' · ')}`}</span>}
          {more && <span className={styles.more}>{more}</span>}
        </span>
      )}
    </>
  );
}

function Name({ name, isFirst }: { readonly name: string; readonly isFirst: boolean }) {
  return (
    <>
      {!isFirst && <span> · </span>}
      <bdi>{name}</bdi>
    </>
  );
}
