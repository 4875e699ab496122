/*
 * Feeds the shortcut editor from the host's state and saves what it returns straight through the
 * bridge, apart from the Preferences draft.
 */
import { SHORTCUT_ACTIONS } from '../../../../src/domain/settings/shortcuts.ts';
import { useHost, useHostState } from '../host/host.ts';
import { KeyboardShortcutEditor } from './keyboard-shortcut-editor.tsx';

/**
 * Filtered once at load, so the editor gets the same array on each render without a relay.
 */
const WITHOUT_RELAY = SHORTCUT_ACTIONS.filter(({ id }) => id !== 'toggleRemoteRoom');

export function KeyboardShortcutsTopic() {
  const { bridge, state, whileBusy } = useHost();
  const hasRelay = useHostState(({ relayOrigin }) => relayOrigin !== null);
  return (
    <KeyboardShortcutEditor
      offered={hasRelay ? SHORTCUT_ACTIONS : WITHOUT_RELAY}
      saved={useHostState((current) => current.shortcuts)}
      onSave={(shortcuts) => whileBusy(async () => state.change({ shortcuts: await bridge.saveShortcuts(shortcuts) }))}
      onEditFile={bridge.editShortcutsFile}
    />
  );
}
