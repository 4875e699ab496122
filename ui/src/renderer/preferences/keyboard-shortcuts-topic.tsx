import { useHost, useHostState } from '../host.ts';
import { KeyboardShortcutEditor } from './keyboard-shortcut-editor.tsx';

export function KeyboardShortcutsTopic() {
  const { bridge, state, whileBusy } = useHost();
  return (
    <KeyboardShortcutEditor
      saved={useHostState((current) => current.shortcuts)}
      onSave={(shortcuts) => whileBusy(async () => state.change({ shortcuts: await bridge.saveShortcuts(shortcuts) }))}
      onEditFile={bridge.editShortcutsFile}
    />
  );
}
