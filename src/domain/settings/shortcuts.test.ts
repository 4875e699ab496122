/*
 * Checks how written key bindings become one map without conflicts. canonicalShortcut orders the
 * modifiers of each binding and refuses malformed ones; parseShortcuts runs every binding through
 * it, fills in the actions left out and refuses a key that is claimed twice. formatShortcut gives
 * the readable form, which the conflict sentences use too.
 */
import { expect, test } from 'vitest';
import { Refusal } from '../../shared/refusal.ts';
import { canonicalShortcut, formatShortcut } from './key-binding.ts';
import { DEFAULT_SHORTCUTS, parseShortcuts, SHORTCUT_ACTIONS } from './shortcuts.ts';

test('modifiers are put in order', () => {
  expect(canonicalShortcut('Meta+Shift+Control+Alt+KeyF')).toBe('Control+Alt+Shift+Meta+KeyF');
  expect(canonicalShortcut('F24')).toBe('F24');
});

// F24 passes above, so F25 and F0 mark both ends of the range. "constructor" is a name that plain
// objects inherit; it must not pass for a modifier.
test.each([
  'Control+Control+KeyF',
  'Control',
  'Control+',
  'KeyF+Control',
  'Ctrl+KeyF',
  'F25',
  'F0',
  'KeyAA',
  'Control + KeyF',
  'constructor+KeyF',
  '',
])('"%s" is no binding', (binding) => {
  expect(() => canonicalShortcut(binding)).toThrow(new Refusal(`Invalid shortcut: ${binding}`));
});

test('bindings read as people write them', () => {
  const shown = [
    'Control+Shift+KeyF',
    'Meta+Digit4',
    'Numpad5',
    'NumpadAdd',
    'F11',
    'Alt+Backslash',
    'PageUp',
    'ArrowUp',
  ];
  expect(shown.map(formatShortcut)).toEqual([
    'Ctrl+Shift+F',
    'Cmd+4',
    'Numpad 5',
    'Numpad Add',
    'F11',
    'Alt+\\',
    'PageUp',
    '↑',
  ]);
});

test('a map is complete and in the order of the actions, whatever was given', () => {
  const ids = SHORTCUT_ACTIONS.map((action) => action.id);
  expect(parseShortcuts({})).toEqual(DEFAULT_SHORTCUTS);
  expect(Object.keys(parseShortcuts({ stop: ['Shift+Control+KeyS'], search: [] }))).toEqual(ids);
  // The first result names every action, so the second pass fills in no defaults and must leave
  // the map as it is.
  expect(parseShortcuts(parseShortcuts({ stop: ['KeyS'] }))).toEqual({ ...DEFAULT_SHORTCUTS, stop: ['KeyS'] });
});

// Search and play/pause win against every default, so F1 leaves `keybindings`, which had keys from
// the start. Other actions win only against later defaults: F11 on `skip` empties
// `toggleHostFullscreen`.
test.each([
  [{ search: ['F1'] }, { keybindings: ['Control+Slash', 'Meta+Slash'] }],
  [{ playPause: ['KeyF'] }, { toggleFullscreen: ['Shift+KeyF'] }],
  [{ skip: ['F11'] }, { toggleHostFullscreen: [] }],
  [{ stop: ['Control+Alt+KeyR'] }, { toggleRemoteRoom: ['Alt+Meta+KeyR'] }],
])('%j from an older file takes keys from newer defaults', (stored, defaults) => {
  expect(parseShortcuts(stored)).toEqual({ ...DEFAULT_SHORTCUTS, ...stored, ...defaults });
});

// The default of `search` never gives way, hence the Ctrl+F conflict. Repeating a key within one
// action conflicts with itself. Seventeen bindings fail on their count before any of them is read.
test.each([
  [[], 'Shortcuts must be an object.'],
  [{ fly: [] }, 'Unknown shortcut action.'],
  [{ constructor: [] }, 'Unknown shortcut action.'],
  [{ stop: 'KeyS' }, 'Stop must have between 0 and 16 bindings.'],
  [{ stop: Array.from({ length: 17 }, (_, index) => `F${index + 1}`) }, 'Stop must have between 0 and 16 bindings.'],
  [{ stop: [4] }, 'Shortcut bindings must be strings of at most 128 characters.'],
  [
    { stop: ['Control+KeyF'] },
    'Conflicting shortcut Ctrl+F: Search Song Library and Stop. Remove or change one binding.',
  ],
  [{ stop: ['KeyS', 'KeyS'] }, 'Conflicting shortcut S: Stop and Stop. Remove or change one binding.'],
  [
    { stop: ['Alt+Control+KeyR'] },
    'Conflicting shortcut Ctrl+Alt+R: Toggle Dada Rorav and Stop. Remove or change one binding.',
  ],
])('%j is refused', (value, sentence) => {
  expect(() => parseShortcuts(value)).toThrow(sentence);
});
