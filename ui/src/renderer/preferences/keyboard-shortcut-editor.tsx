/*
 * Edits the keyboard shortcuts in a copy of its own and saves them apart from the preferences
 * draft. A row starts recording for one place of one action; the key it reports goes through
 * withShortcut into the copy, or leaves a remark if it can't be taken. Saving checks the whole
 * map, hands it to onSave and then adopts it. When the saved map changes from outside, the copy
 * and any recording are given up for it. Only one place can be recorded at a time, as all rows
 * share one target.
 */
import { useLayoutEffect, useRef, useState } from 'react';
import {
  DEFAULT_SHORTCUTS,
  parseShortcuts,
  type ShortcutAction,
  type ShortcutMap,
} from '../../../../src/domain/settings/shortcuts.ts';
import { HelpButton } from '../../components/help-button.tsx';
import { Note, Problem } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { failureText } from '../host/action-runner.ts';
import { useAction } from '../host/use-action.ts';
import styles from './keyboard-shortcut-editor.module.css';
import { ButtonRow } from './rows.tsx';
import { areSameShortcuts, type ShortcutTarget, withoutShortcut, withShortcut } from './shortcut-changes.ts';
import { ShortcutRow } from './shortcut-row.tsx';

interface KeyboardShortcutEditorProps {
  /** The others aren't there in this build, and give up their keys to those that are. */
  readonly offered: readonly ShortcutAction[];
  readonly saved: ShortcutMap;
  readonly onSave: (shortcuts: ShortcutMap) => Promise<void>;
  readonly onEditFile: () => Promise<void>;
}

/** Saves by itself, apart from the other preferences. */
export function KeyboardShortcutEditor({ offered, saved, onSave, onEditFile }: KeyboardShortcutEditorProps) {
  const [shortcuts, setShortcuts] = useState(saved);
  // The place that waits for a key; null when none does. It also decides where the remark appears:
  // beside the recording row, or else in the status line.
  const [recording, setRecording] = useState<ShortcutTarget | null>(null);
  /** While a key is recorded: why the last one can't be taken. Else: what was edited. */
  const [remark, setRemark] = useState('');
  const { busy, message, hasFailed, run, forget } = useAction();
  /** By itself: the editor may keep it busy for seconds. */
  const opening = useAction();

  // The saved map that the copy was last matched with. It is compared during rendering, so React
  // starts over with the new state before it shows the outdated shortcuts. Noting the new map
  // first ends the repetition.
  const [takenOver, setTakenOver] = useState(saved);
  if (takenOver !== saved) {
    setTakenOver(saved);
    // Compares the old saved map with the new one, not with the copy: a new object with the same
    // shortcuts leaves unsaved edits and a running recording alone.
    if (!areSameShortcuts(takenOver, saved)) {
      setShortcuts(saved);
      setRecording(null);
      setRemark('');
    }
  }

  /** Gets the focus once nothing is recorded any more. */
  const focusAfterwards = useRef<HTMLElement | null>(null);
  // Has no dependencies and so runs after every render. While a recording lasts it leaves the
  // element noted; the first render without one focuses it and forgets it, so later renders don't
  // pull the focus back.
  useLayoutEffect(() => {
    if (recording) return;
    focusAfterwards.current?.focus();
    focusAfterwards.current = null;
  });

  // Starts, moves or ends a recording. It also clears the remark and the last save's message, so
  // callers that want to leave a remark have to set it afterwards.
  const turnTo = (target: ShortcutTarget | null) => {
    setRecording(target);
    setRemark('');
    forget();
  };
  const record = (target: ShortcutTarget, binding: string) => {
    try {
      setShortcuts(withShortcut(shortcuts, target, binding, offered));
    } catch (error) {
      // The recording goes on after a refused key: the reason shows in the row and the next key
      // press is another try.
      setRemark(failureText(error));
      return;
    }
    turnTo(null);
    setRemark('Shortcut changed. Save Shortcuts to apply it.');
  };
  // Serves both Save Shortcuts and Reset to Defaults. Parsing happens inside run, so a map that
  // parseShortcuts rejects ends like a failed save, as a message.
  const save = (wanted: ShortcutMap, success: string) => {
    setRemark('');
    void run(async () => {
      const next = parseShortcuts(wanted);
      await onSave(next);
      // Comes after onSave, so a failed save or reset leaves the user's edits as they were. It is
      // needed for a reset, where the saved map differs from the copy on screen.
      setShortcuts(next);
      setRecording(null);
    }, success);
  };

  const isSaved = areSameShortcuts(shortcuts, saved);
  return (
    <section className={styles.editor} aria-label="Keyboard Shortcut Editor">
      <div className={styles.tools}>
        <span>Select a shortcut to change it.</span>
        <HelpButton
          label="Editing keyboard shortcuts help"
          text="Use Add to assign another shortcut to an action. Save Shortcuts applies changes immediately and saves them separately from other preferences."
        />
        <SteadyButton disabled={busy} onClick={() => save(DEFAULT_SHORTCUTS, 'Default keyboard shortcuts restored.')}>
          Reset to Defaults
        </SteadyButton>
      </div>
      {[...Map.groupBy(offered, ({ group }) => group)].map(([group, actions]) => (
        <section key={group} aria-label={`${group} Shortcuts`}>
          <h4>{group}</h4>
          {actions.map((action) => (
            <ShortcutRow
              key={action.id}
              action={action}
              bindings={shortcuts[action.id]}
              recording={recording?.action === action.id ? recording : null}
              problem={recording?.action === action.id ? remark : ''}
              busy={busy}
              onStart={(place, startedBy) => {
                // Remembers the button that began the recording, so the focus returns there
                // whether a key is taken or the recording is cancelled.
                focusAfterwards.current = startedBy;
                turnTo({ action: action.id, place });
              }}
              onRecord={(binding) => recording && record(recording, binding)}
              onStop={() => turnTo(null)}
              onRemove={(place, next) => {
                // The removed shortcut's own button may go with it, so the row names the element
                // that gets the focus. It has to be noted before the state changes, since the
                // layout effect reads it after the next render.
                focusAfterwards.current = next;
                setShortcuts(withoutShortcut(shortcuts, action.id, place));
                turnTo(null);
                setRemark('Shortcut removed. Save Shortcuts to apply it.');
              }}
            />
          ))}
        </section>
      ))}
      <div className={styles.saving}>
        {recording && (
          <Note>
            Press the desired key combination. Escape cancels recording; Tab moves to Cancel Recording. Escape and Tab
            can also be assigned in the JSON file.
          </Note>
        )}
        <Problem>{hasFailed ? message : ''}</Problem>
        <Problem>{opening.message}</Problem>
        <ButtonRow>
          <SteadyButton
            disabled={busy || recording !== null || isSaved}
            onClick={() => save(shortcuts, 'Keyboard shortcuts saved.')}
          >
            Save Shortcuts
          </SteadyButton>
          <span className={styles.state}>{isSaved ? 'All shortcut changes saved' : 'Unsaved shortcut changes'}</span>
          <span className={styles.status} role="status">
            {!recording && (remark || (!hasFailed && message))}
          </span>
        </ButtonRow>
      </div>
      <section aria-labelledby="shortcuts-customization">
        <h4 id="shortcuts-customization">Customization</h4>
        <ButtonRow>
          <SteadyButton disabled={busy} onClick={() => void opening.run(onEditFile, '')}>
            Edit custom shortcuts
          </SteadyButton>
          <HelpButton
            label="Editing the shortcuts file help"
            text="Every action, including unassigned ones, is listed in keybindings.json. Close Melvane before editing it, then restart to apply your changes."
          />
        </ButtonRow>
      </section>
    </section>
  );
}
