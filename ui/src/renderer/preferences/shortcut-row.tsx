import { type KeyboardEvent, useLayoutEffect, useRef } from 'react';
import { formatShortcut } from '../../../../src/domain/settings/key-binding.ts';
import { shortcutFromKeyEvent } from '../../../../src/domain/settings/key-chord.ts';
import { MAX_SHORTCUTS_PER_ACTION, type ShortcutAction } from '../../../../src/domain/settings/shortcuts.ts';
import { Button } from '../../components/button.tsx';
import { Problem } from '../../components/signs.tsx';
import { SHORTCUT_CAPTURE } from '../host/shortcuts.ts';
import type { ShortcutTarget } from './shortcut-changes.ts';
import styles from './shortcut-row.module.css';

const SCOPE_NOTES: Readonly<Record<ShortcutAction['scope'], string>> = {
  application: '',
  host: 'Host window only',
  queue: 'Queue only',
  player: 'Player window only',
};

interface ShortcutRowProps {
  readonly action: ShortcutAction;
  readonly bindings: readonly string[];
  /** The key of this action that is being recorded; another record for each time. */
  readonly recording: ShortcutTarget | null;
  /** Why the key pressed last can't be taken; empty: nothing is wrong. */
  readonly problem: string;
  readonly busy: boolean;
  /** With the place of the key to replace; null: a further one. */
  readonly onStart: (place: number | null, startedBy: HTMLElement) => void;
  readonly onRecord: (binding: string) => void;
  readonly onStop: () => void;
  /** With what gets the focus of the button that goes away. */
  readonly onRemove: (place: number, next: HTMLElement | null) => void;
}

export function ShortcutRow({
  action,
  bindings,
  recording,
  problem,
  busy,
  onStart,
  onRecord,
  onStop,
  onRemove,
}: ShortcutRowProps) {
  const { label, scope } = action;
  const add = useRef<HTMLButtonElement>(null);
  const field = useRef<HTMLInputElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each recording begins in the field.
  useLayoutEffect(() => field.current?.focus(), [recording]);
  const recorder = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    if (problem !== '') recorder.current?.scrollIntoView({ block: 'nearest' });
  }, [problem]);
  return (
    <div className={styles.row}>
      <span className={styles.label}>
        {label}
        {SCOPE_NOTES[scope] && <small>{SCOPE_NOTES[scope]}</small>}
      </span>
      <div className={styles.keys}>
        {bindings.map((binding, place) => {
          const keys = formatShortcut(binding);
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: a replaced key keeps its button, and the button the focus.
            <span key={place} className={styles.key}>
              <button
                type="button"
                aria-label={`Change ${keys} for ${label}`}
                disabled={busy}
                onClick={(event) => onStart(place, event.currentTarget)}
              >
                {keys}
              </button>
              <button
                type="button"
                aria-label={`Remove ${keys} from ${label}`}
                disabled={busy}
                onClick={() => onRemove(place, add.current)}
              >
                ×
              </button>
            </span>
          );
        })}
        {bindings.length === 0 && <span className={styles.unassigned}>Unassigned</span>}
        <button
          ref={add}
          type="button"
          className={styles.add}
          aria-label={`Add Shortcut for ${label}`}
          disabled={busy || bindings.length >= MAX_SHORTCUTS_PER_ACTION}
          onClick={(event) => onStart(null, event.currentTarget)}
        >
          + Add
        </button>
      </div>
      {recording && (
        // biome-ignore lint/a11y/noStaticElementInteractions: it only hears the key that ends the recording.
        <div
          ref={recorder}
          className={styles.recording}
          onKeyDown={(event) => {
            // Not the dialog's, which would close with everything that was changed in it.
            if (event.key !== 'Escape' || event.defaultPrevented) return;
            event.preventDefault();
            onStop();
          }}
        >
          <input
            ref={field}
            className={styles.field}
            readOnly
            value="Press a shortcut…"
            aria-label={`Record Shortcut for ${label}`}
            onKeyDown={(event) => recordKey(event, onRecord, onStop)}
            {...SHORTCUT_CAPTURE}
          />
          <Button onClick={onStop}>Cancel Recording</Button>
          <Problem>{problem}</Problem>
        </div>
      )}
    </div>
  );
}

function recordKey(event: KeyboardEvent, onRecord: (binding: string) => void, onStop: () => void): void {
  // Tab leads on to the button beside the field.
  if (event.key === 'Tab') return;
  // Nothing else hears the key: neither the dialog, which Escape would close, nor the window's shortcuts.
  event.preventDefault();
  event.stopPropagation();
  if (event.key === 'Escape') {
    onStop();
    return;
  }
  if (event.repeat || event.nativeEvent.isComposing) return;
  const { code, ctrlKey: control, altKey: alt, shiftKey: shift, metaKey: meta } = event;
  const binding = shortcutFromKeyEvent({ code, control, alt, shift, meta });
  if (binding) onRecord(binding);
}
