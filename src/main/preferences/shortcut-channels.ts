/*
 * Answers the window's questions about keyboard shortcuts from the opened shortcuts of this run,
 * and leaves saving to the running application. Opening the file goes through the desktop, and a
 * failure there takes two ways: the cause to the fault report, a readable sentence to the host.
 */
import type { Answers } from '../../bridges/members.ts';
import type { shortcuts as channelsOfShortcuts } from '../../bridges/shortcuts.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Running } from '../running.ts';
import type { KeyboardShortcuts } from './keyboard-shortcuts.ts';

export function shortcutsAnswers(running: Running, shortcuts: KeyboardShortcuts): Answers<typeof channelsOfShortcuts> {
  return {
    // Read at each call, since `current` and `error` change with a save.
    getShortcuts: () => ({
      shortcuts: shortcuts.current,
      path: shortcuts.path,
      error: shortcuts.error,
    }),
    saveShortcuts: running.saveShortcuts,
    editShortcutsFile: async () => {
      try {
        await running.desktop.programs.openFile(shortcuts.path);
      } catch (error) {
        running.reportFault(error);
        throw new Refusal(
          'Could not open keybindings.json in your default editor. Use Configuration Files to show it in the file manager.',
        );
      }
    },
  };
}
