import {
  type ComponentProps,
  type KeyboardEvent,
  type RefObject,
  useId,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { flushSync } from 'react-dom';
import styles from './combo-field.module.css';
import { keepPopoverPlaced } from './place-popover.ts';

/** A line of the list. What is only typed has no id. */
export interface Entry {
  readonly id: string | null;
  readonly text: string;
}

/** Nothing. The list and the empty field say in the field's `placeholder` what that means. */
export const NO_ENTRY: Entry = { id: '', text: '' };

export interface ComboFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  readonly label: string;
  /** What the text means, at the upper right. */
  readonly note: string;
  readonly text: string;
  /** The entry that the text stands for. */
  readonly chosen: Entry | undefined;
  /** Those that fit the words; all of them without any. */
  readonly entriesFor: (words: string) => readonly Entry[];
  readonly onChange: (value: Entry) => void;
}

/** A text field with a list below. What it shows counts, and the list only helps to write it. */
export function ComboField(props: ComboFieldProps) {
  const { label, note, text, chosen, entriesFor, onChange, disabled, placeholder, children, ...rest } = props;
  const id = useId();
  const field = useRef<HTMLInputElement>(null);
  /** What the list is open for; null: it is closed. */
  const [words, setWords] = useState<string | null>(null);
  const [isComposing, setComposing] = useState(false);
  const entries = words === null || isComposing ? [] : entriesFor(words);
  const isOpen = entries.length > 0;
  const at = entries.findIndex((entry) => entry.id === chosen?.id);

  // As it opens, and after a refusal.
  useLayoutEffect(() => {
    if (!disabled) selectText(field.current);
  }, [disabled]);
  const choose = (entry: Entry | undefined) => {
    if (!entry) return;
    flushSync(() => onChange(entry));
    selectText(field.current);
  };
  const keyDown = (event: KeyboardEvent) => {
    const { key, nativeEvent } = event;
    if (nativeEvent.isComposing) return;
    if (key === 'ArrowDown' || key === 'ArrowUp') {
      const wanted = words ?? (chosen ? '' : text);
      const offered = entriesFor(wanted);
      const from = offered.findIndex((entry) => entry.id === chosen?.id);
      setWords(wanted);
      choose(offered.at(key === 'ArrowDown' ? (from + 1) % offered.length : Math.max(from - 1, -1)));
    } else if (key === ' ' && field.current?.selectionStart === 0) {
      // As in other lists: no name begins with it.
      setWords('');
    } else if (key === 'Escape' && isOpen) {
      setWords(null);
    } else {
      // The form is sent as it is seen.
      if (key === 'Enter') setWords(null);
      return;
    }
    event.preventDefault();
  };
  return (
    <>
      <div className={styles.field}>
        <label htmlFor={id}>{label}</label>
        <span role="status" className={styles.note}>
          {!isComposing && note}
          {isOpen && <span className={styles.count}> {entries.length} in the list</span>}
        </span>
        <span className={styles.frame}>
          <input
            ref={field}
            id={id}
            role="combobox"
            aria-expanded={isOpen}
            aria-autocomplete="list"
            aria-controls={`${id}-list`}
            aria-activedescendant={at < 0 ? undefined : `${id}-${at}`}
            className={styles.control}
            dir="auto"
            autoComplete="off"
            spellCheck={false}
            placeholder={placeholder}
            disabled={disabled}
            value={text}
            onChange={({ target: { value } }) => {
              onChange({ id: value.trim() === '' ? NO_ENTRY.id : null, text: value });
              setWords(value.trim());
            }}
            onCompositionStart={() => setComposing(true)}
            onCompositionEnd={() => setComposing(false)}
            onKeyDown={keyDown}
            onMouseDown={(event) => {
              const { currentTarget: input } = event;
              const isWhole = input.selectionStart === 0 && input.selectionEnd === text.length;
              if (input.matches(':focus') && !isWhole) return;
              event.preventDefault();
              input.focus();
              selectText(input);
            }}
            onClick={() => setWords(words === null ? '' : null)}
            onBlur={({ relatedTarget }) => {
              setWords(null);
              // Otherwise the host has only left the window for a moment.
              if (relatedTarget && chosen) onChange(chosen);
            }}
            {...rest}
          />
        </span>
        {isOpen && (
          <EntryList
            id={id}
            label={label}
            field={field}
            entries={entries}
            at={at}
            nothing={placeholder}
            onPick={(entry) => {
              setWords(null);
              choose(entry);
            }}
          />
        )}
      </div>
      {!isOpen && children}
    </>
  );
}

/** The next letter takes its place. */
function selectText(field: HTMLInputElement | null): void {
  field?.setSelectionRange(0, field.value.length);
}

interface EntryListProps {
  readonly id: string;
  readonly label: string;
  readonly field: RefObject<HTMLInputElement | null>;
  readonly entries: readonly Entry[];
  readonly at: number;
  readonly nothing: string | undefined;
  readonly onPick: (entry: Entry | undefined) => void;
}

/** A hand that takes hold of the mouse moves it a little. */
const STILL_PIXELS = 8;

function EntryList({ id, label, field, entries, at, nothing, onPick }: EntryListProps) {
  const list = useRef<HTMLDivElement>(null);
  const moved = useRef(0);
  useLayoutEffect(() => list.current?.showPopover(), []);
  useLayoutEffect(() => {
    if (!field.current || !list.current) return;
    // What lies under the mouse now has come there by itself, perhaps over a button: until it moves, it points at nothing.
    moved.current = 0;
    list.current.removeAttribute('data-pointed');
    const { offsetWidth: width } = field.current;
    return keepPopoverPlaced(field.current, list.current, { width, align: 'start', preferAbove: false });
  });
  useLayoutEffect(() => {
    void list.current?.children[at]?.scrollIntoView({ block: 'nearest' });
  }, [at]);
  const point = (pixels: number) => {
    moved.current += pixels;
    if (moved.current > STILL_PIXELS) list.current?.setAttribute('data-pointed', '');
  };
  return (
    <div
      ref={list}
      id={`${id}-list`}
      role="listbox"
      aria-label={label}
      // Tab leaves it out also where it scrolls.
      tabIndex={-1}
      popover="manual"
      className={styles.list}
      onMouseDown={(event) => event.preventDefault()}
      onPointerMove={({ movementX, movementY }) => point(Math.abs(movementX) + Math.abs(movementY))}
      onWheel={() => point(Number.POSITIVE_INFINITY)}
    >
      {entries.map((entry, index) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the keys are those of the field.
        <div
          key={entry.id}
          id={`${id}-${index}`}
          role="option"
          tabIndex={-1}
          aria-selected={index === at}
          dir="auto"
          className={styles.entry}
          onClick={({ nativeEvent }) => {
            const byMouse = nativeEvent instanceof PointerEvent && nativeEvent.pointerType === 'mouse';
            onPick(byMouse && moved.current <= STILL_PIXELS ? undefined : entry);
          }}
        >
          {entry.text || nothing}
        </div>
      ))}
    </div>
  );
}
