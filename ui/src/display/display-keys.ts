import { shortcutMatches } from '../../../src/domain/settings/key-chord.ts';
import { SHORTCUT_ACTIONS, type ShortcutActionId, type ShortcutMap } from '../../../src/domain/settings/shortcuts.ts';

/** The action that a key pressed on the singer display asks for; null: the key is somebody else's. */
export function actionOfDisplayKey(event: KeyboardEvent, shortcuts: ShortcutMap): ShortcutActionId | null {
  const { code, ctrlKey: control, altKey: alt, shiftKey: shift, metaKey: meta } = event;
  if (event.defaultPrevented || event.repeat || event.isComposing) return null;
  const action = SHORTCUT_ACTIONS.find(
    ({ id, scope }) =>
      (scope === 'application' || scope === 'player') &&
      shortcutMatches(shortcuts, id, { code, control, alt, shift, meta }),
  );
  return action?.id ?? null;
}
