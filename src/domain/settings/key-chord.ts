import { isKeyCode } from './key-binding.ts';
import type { ShortcutActionId, ShortcutMap } from './shortcuts.ts';

/** One key press as a page reads it. */
export interface KeyChord {
  /** The physical key, such as "KeyF". */
  readonly code: string;
  readonly control: boolean;
  readonly alt: boolean;
  readonly shift: boolean;
  readonly meta: boolean;
}

const CLIPBOARD_AND_UNDO = /^Key[ACVXYZ]$/;
const MOVING_AND_DELETING = /^(?:Arrow(?:Up|Down|Left|Right)|Home|End|Backspace|Delete|Insert)$/;

/** The binding as a `ShortcutMap` holds it; null for a key that none can have, such as a modifier alone. */
export function shortcutFromKeyEvent(chord: KeyChord): string | null {
  if (!isKeyCode(chord.code)) return null;
  const held = [
    chord.control && 'Control',
    chord.alt && 'Alt',
    chord.shift && 'Shift',
    chord.meta && 'Meta',
    chord.code,
  ];
  return held.filter((part) => part !== false).join('+');
}

export function shortcutMatches(shortcuts: ShortcutMap, action: ShortcutActionId, chord: KeyChord): boolean {
  const binding = shortcutFromKeyEvent(chord);
  return binding !== null && shortcuts[action].includes(binding);
}

/** Keys that a text field keeps for itself, even when they are bound to an action. */
export function isTextEditingKey({ code, control, meta, alt }: KeyChord): boolean {
  return MOVING_AND_DELETING.test(code) || ((control || meta) && !alt && CLIPBOARD_AND_UNDO.test(code));
}
