import { useState } from 'react';
import { findHostWorkspaceView, MAX_WORKSPACE_VIEW_NAME } from '../../../../src/domain/settings/host-layout.ts';
import { upsertHostWorkspaceView } from '../../../../src/domain/settings/workspace-views.ts';
import { Button } from '../../components/button.tsx';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import { TextField } from '../../components/field.tsx';
import { useHost, useHostState } from '../host.ts';
import { failureText } from './action-runner.ts';

/** Saves how the workspace is arranged now, under a name. */
export function SaveViewDialog() {
  const { state, settings, closeDialog } = useHost();
  const views = useHostState((current) => current.settings.hostWorkspaceViews);
  const [name, setName] = useState(state.current.settings.hostWorkspaceViewName);
  const [saving, setSaving] = useState(false);
  const [message, setMessage] = useState('');
  const isBlank = name.trim() === '';

  const submit = async () => {
    if (saving || isBlank) return;
    setMessage('');
    setSaving(true);
    try {
      const { panelSizes, settings: current } = state.current;
      // The wanted sizes, not those that happen to fit this window.
      await settings.write(upsertHostWorkspaceView(views, name, { ...current, hostPanelSizes: panelSizes }));
      closeDialog('saveView');
    } catch (error) {
      setMessage(failureText(error));
      setSaving(false);
    }
  };
  const close = () => saving || closeDialog('saveView');
  return (
    <Dialog title="Save Current View" onCancel={close} onSubmit={submit}>
      <TextField
        autoFocus
        required
        label="View name"
        maxLength={MAX_WORKSPACE_VIEW_NAME}
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <DialogButtons problem={message}>
        <Button disabled={saving} onClick={close}>
          Cancel
        </Button>
        <Button type="submit" tone="primary" disabled={saving || isBlank}>
          {findHostWorkspaceView(views, name) ? 'Replace View' : 'Save View'}
        </Button>
      </DialogButtons>
    </Dialog>
  );
}
