import { formatShortcut } from '../../../../src/domain/settings/key-binding.ts';
import {
  SHORTCUT_ACTIONS,
  type ShortcutActionId,
  type ShortcutMap,
} from '../../../../src/domain/settings/shortcuts.ts';

/** On the list whose focus makes the keys of the queue work. */
export const QUEUE_SCOPE = { 'data-shortcut-scope': 'queue' };
/** On a field that records the keys pressed in it. */
export const SHORTCUT_CAPTURE = { 'data-shortcut-capture': '' };

/** What a tip says of an action and its keys: "Preferences (Ctrl+,, Cmd+,, Alt+,)". */
export function shortcutHint(shortcuts: ShortcutMap, label: string, action: ShortcutActionId): string {
  const keys = shortcuts[action].map(formatShortcut).join(', ');
  if (keys === '') return label;
  const scope = SHORTCUT_ACTIONS.find(({ id }) => id === action)?.scope;
  return `${label} (${keys}${scope === 'player' ? '; player window' : ''})`;
}
