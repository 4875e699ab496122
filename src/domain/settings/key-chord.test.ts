/*
 * Tries key presses against bindings: which chords match an action, which keys can have no
 * binding, and which presses a text field keeps. The presses are written as strings and built by
 * `chord`.
 */
import { expect, test } from 'vitest';
import { isTextEditingKey, type KeyChord, shortcutFromKeyEvent, shortcutMatches } from './key-chord.ts';
import { DEFAULT_SHORTCUTS, parseShortcuts } from './shortcuts.ts';

/**
 * Takes the last part as the key without checking it, so that presses without a binding can be
 * built too: "Control+ControlLeft" gets the code "ControlLeft", and an empty string gets an empty
 * code.
 */
function chord(written: string): KeyChord {
  const parts = written.split('+');
  return {
    code: parts.at(-1) ?? '',
    control: parts.includes('Control'),
    alt: parts.includes('Alt'),
    shift: parts.includes('Shift'),
    meta: parts.includes('Meta'),
  };
}

test('a key press matches the binding that the host wrote in any order', () => {
  const shortcuts = parseShortcuts({ stop: ['Shift+Alt+Control+KeyS'] });
  expect(shortcutMatches(shortcuts, 'stop', chord('Control+Alt+Shift+KeyS'))).toBe(true);
  expect(shortcutMatches(shortcuts, 'stop', chord('Control+Alt+KeyS'))).toBe(false);
  expect(shortcutMatches(DEFAULT_SHORTCUTS, 'toggleHostFullscreen', chord('F11'))).toBe(true);
});

test.each(['ShiftLeft', 'Control+ControlLeft', 'IntlBackslash', 'F25', ''])('%j is no binding', (written) => {
  expect(shortcutFromKeyEvent(chord(written))).toBe(null);
});

test.each([
  ['Control+KeyC', true],
  ['Control+Shift+KeyZ', true],
  ['Meta+KeyZ', true],
  ['Shift+Delete', true],
  ['Control+ArrowLeft', true],
  ['Control+Alt+KeyV', false],
  ['Control+KeyF', false],
  ['KeyA', false],
  ['Space', false],
])('a text field keeps %s: %s', (written, kept) => {
  expect(isTextEditingKey(chord(written))).toBe(kept);
});
