/*
 * Asks for a name and writes the present arrangement into the settings under it. The known views
 * decide whether the button speaks of saving or replacing. While the write runs, the field and the
 * buttons are disabled and the dialog can't be cancelled, so its outcome is still seen here.
 */
import { useState } from 'react';
import { findHostWorkspaceView, MAX_WORKSPACE_VIEW_NAME } from '../../../../src/domain/settings/host-layout.ts';
import { upsertHostWorkspaceView } from '../../../../src/domain/settings/workspace-views.ts';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import { TextField } from '../../components/field.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import type { OpenDialog } from '../host/dialogs.ts';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';

/** Saves how the workspace is arranged now, under a name. */
export function SaveViewDialog({ close }: OpenDialog<'saveView'>) {
  const { state, settings } = useHost();
  const views = useHostState((current) => current.settings.hostWorkspaceViews);
  // Only the starting value: a later change of the current view's name doesn't overwrite what is
  // being typed.
  const [name, setName] = useState(state.current.settings.hostWorkspaceViewName);
  const { busy: saving, message: problem, run } = useAction();
  const isBlank = name.trim() === '';

  const save = () => {
    // The form can be submitted by more than the button, so the conditions that disable it are
    // checked here too.
    if (saving || isBlank) return;
    void run(async () => {
      // Read when saving, so a panel resized since the dialog was opened counts with its latest
      // size.
      const { panelSizes, settings: current } = state.current;
      // The wanted sizes, not those that happen to fit this window.
      await settings.write(upsertHostWorkspaceView(views, name, { ...current, hostPanelSizes: panelSizes }));
      // Reached only if the write succeeded. After a failure the dialog stays open with the name
      // and the problem.
      close();
    }, '');
  };
  return (
    <Dialog title="Save Current View" onCancel={saving ? null : close} onSubmit={save}>
      <TextField
        autoFocus
        required
        label="View name"
        maxLength={MAX_WORKSPACE_VIEW_NAME}
        value={name}
        disabled={saving}
        onChange={(event) => setName(event.target.value)}
      />
      <DialogButtons problem={problem}>
        <SteadyButton disabled={saving} onClick={close}>
          Cancel
        </SteadyButton>
        <SteadyButton type="submit" tone="primary" disabled={saving || isBlank}>
          {findHostWorkspaceView(views, name) ? 'Replace View' : 'Save View'}
        </SteadyButton>
      </DialogButtons>
    </Dialog>
  );
}
