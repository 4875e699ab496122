/*
 * Checks which action a pressed key stands for, given where the focus is and what the window is
 * doing. actionOfKey gets plain objects and returns an id or null, so no page and no host are
 * needed. The last test covers the text that shows an action's keys in a tip.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SHORTCUTS, type ShortcutMap } from '../../../../src/domain/settings/shortcuts.ts';
import { smallShow } from '../../../../test/host-page/small-show.ts';
import type { OpenDialogs } from '../host/dialogs.ts';
import { shortcutHint } from '../host/shortcuts.ts';
import { actionOfKey, type KeyFocus } from './keyboard.ts';

/**
 * Stop gets a chord that also means copying and a bare letter; skip gets a key because it has none
 * by default.
 */
const SHORTCUTS: ShortcutMap = { ...DEFAULT_SHORTCUTS, stop: ['Control+KeyC', 'KeyS'], skip: ['F9'] };
/**
 * Each of the other places switches on just one flag of this one.
 */
const NOWHERE: KeyFocus = { inField: false, onButton: false, inQueue: false };
const FIELD = { ...NOWHERE, inField: true };
const BUTTON = { ...NOWHERE, onButton: true };
const QUEUE = { ...NOWHERE, inQueue: true };
const PREFERENCES: OpenDialogs = { preferences: { section: 'general', request: 1, close() {} } };

// Null means that the key does nothing here. Control+KeyC stops from nowhere but not from a field,
// while Control+KeyF gets through a field, a running action and Preferences at once.
test.each<[string, string, KeyFocus, { busy?: boolean; playing?: boolean; dialogs?: OpenDialogs }, string | null]>([
  ['Space', 'nowhere', NOWHERE, {}, 'playPause'],
  ['Space', 'a button', BUTTON, {}, null],
  ['Space', 'a field', FIELD, {}, null],
  ['Space', 'nowhere', NOWHERE, { busy: true }, null],
  ['Space', 'nowhere', NOWHERE, { busy: true, playing: true }, 'playPause'],
  ['Space', 'nowhere', NOWHERE, { dialogs: PREFERENCES }, null],
  ['Control+KeyF', 'a field', FIELD, { busy: true, dialogs: PREFERENCES }, 'search'],
  ['F11', 'a button', BUTTON, { busy: true }, 'toggleHostFullscreen'],
  ['Control+KeyC', 'a field', FIELD, {}, null],
  ['Control+KeyC', 'nowhere', NOWHERE, { busy: true }, 'stop'],
  ['KeyS', 'nowhere', NOWHERE, { dialogs: PREFERENCES }, null],
  ['F9', 'a button', BUTTON, {}, null],
  ['Delete', 'the queue', QUEUE, {}, 'removeRequest'],
  ['Delete', 'nowhere', NOWHERE, {}, null],
  ['KeyF', 'nowhere', NOWHERE, {}, null],
])('%s with the focus on %s', (keys, _, focus, { busy = false, playing = false, dialogs = {} }, action) => {
  // "Control+KeyC" is split and turned round, so the key comes first and the held ones follow:
  // "KeyC", then "Control".
  const [code = '', ...held] = keys.split('+').reverse();
  const chord = { code, control: held.includes('Control'), alt: false, shift: false, meta: false };
  const state = { shortcuts: SHORTCUTS, dialogs, actionsRunning: busy ? 1 : 0, show: playing ? smallShow() : null };
  expect(actionOfKey(chord, focus, state)).toBe(action);
});

test('a tip names the keys of its action', () => {
  // A doubled comma is the comma key followed by the comma that separates the chords.
  expect(shortcutHint(DEFAULT_SHORTCUTS, 'Preferences', 'preferences')).toBe('Preferences (Ctrl+,, Cmd+,, Alt+,)');
  expect(shortcutHint(DEFAULT_SHORTCUTS, 'Fullscreen', 'toggleFullscreen')).toBe(
    'Fullscreen (F, Shift+F; player window)',
  );
  // Without any key the label stands alone, with no empty brackets.
  expect(shortcutHint(DEFAULT_SHORTCUTS, 'Skip', 'skip')).toBe('Skip');
});
