/*
 * Checks keyboard shortcuts written as text, such as "Control+KeyF", and brings them to one
 * spelling, so that two bindings can be compared as plain strings. A second path turns such a
 * string into labels for people. Both split at the plus sign, and the checking path also needs the
 * key to stand last.
 */
import { Refusal } from '../../shared/refusal.ts';

const MODIFIERS = ['Control', 'Alt', 'Shift', 'Meta'];

/** Physical keys: the place on the keyboard, not the character typed there. */
const KEY_CODE = new RegExp(
  `^(?:${[
    'Key[A-Z]',
    'Digit\\d',
    'F(?:[1-9]|1\\d|2[0-4])',
    'Space|Enter|Escape|Tab|Backspace|Delete|Insert|Home|End|PageUp|PageDown',
    'Arrow(?:Up|Down|Left|Right)',
    'Comma|Period|Slash|Backslash|Semicolon|Quote|Backquote|BracketLeft|BracketRight|Minus|Equal',
    'Numpad(?:\\d|Add|Subtract|Multiply|Divide|Decimal|Enter)',
  ].join('|')})$`,
);

const PART_LABELS: ReadonlyMap<string, string> = new Map([
  ['Control', 'Ctrl'],
  ['Meta', 'Cmd'],
  ['Space', 'Spacebar'],
  ['Comma', ','],
  ['Period', '.'],
  ['Slash', '/'],
  ['Backslash', '\\'],
  ['Semicolon', ';'],
  ['Quote', "'"],
  ['Backquote', '`'],
  ['BracketLeft', '['],
  ['BracketRight', ']'],
  ['Minus', '-'],
  ['Equal', '='],
  ['ArrowUp', '↑'],
  ['ArrowDown', '↓'],
  ['ArrowLeft', '←'],
  ['ArrowRight', '→'],
]);

export function isKeyCode(code: string): boolean {
  return KEY_CODE.test(code);
}

/** One chord, its modifiers in their fixed order: "Shift+Control+KeyF" gives "Control+Shift+KeyF". */
export function canonicalShortcut(binding: unknown): string {
  if (typeof binding !== 'string' || binding.length > 128) {
    throw new Refusal('Shortcut bindings must be strings of at most 128 characters.');
  }
  const held = binding.split('+');
  const key = held.pop() ?? '';
  const modifiers = MODIFIERS.filter((modifier) => held.includes(modifier));
  // Walking the fixed list drops repeated and unknown modifiers, so a difference in length gives
  // them away: "Control+Control+KeyF" holds two but finds one, and is refused.
  if (!isKeyCode(key) || modifiers.length !== held.length) throw new Refusal(`Invalid shortcut: ${binding}`);
  return [...modifiers, key].join('+');
}

/** A binding as people read it: "Ctrl+Shift+F". */
export function formatShortcut(binding: string): string {
  // The table wins over the prefix rules. Without an entry there, "Digit5" becomes "5" and
  // "Numpad7" becomes "Numpad 7".
  const label = (part: string) =>
    PART_LABELS.get(part) ?? part.replace(/^(?:Key|Digit)/, '').replace(/^Numpad/, 'Numpad ');
  return binding.split('+').map(label).join('+');
}
