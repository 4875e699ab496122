/*
 * Shows the form for a host's first details and writes them to the settings in one go, together
 * with the mark that the setup is done. What is typed stays in the dialog's own state until it is
 * submitted. Submitting checks it first; only a passed check leads to the write, and only a
 * finished write closes the dialog.
 */
import { useState } from 'react';
import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import { validateSessionSlug } from '../../../../src/shared/session-link.ts';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import { CheckBox, TextField } from '../../components/field.tsx';
import { Note } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import type { OpenDialog } from '../host/dialogs.ts';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';

/**
 * Also serves as a marker: a refusal with this very text marks the name field, any other one marks
 * the handle.
 */
const NO_NAME = 'Enter your DJ or brand name.';

/** Asks a new host for a name and a handle. Only saving them ends it. */
export function HostSetupDialog({ close }: OpenDialog<'hostSetup'>) {
  const { state, settings } = useHost();
  // The default name is shown as an empty field, so that nobody confirms it by accident. A name
  // that differs from it is kept.
  const [name, setName] = useState(() => {
    const { melvaneName } = state.current.settings;
    return melvaneName === DEFAULT_SETTINGS.melvaneName ? '' : melvaneName;
  });
  const [handle, setHandle] = useState(state.current.settings.hostHandle);
  // On Windows the platform reads "Win32", so the checkbox is not shown there.
  const offersLocalControl = !navigator.platform.startsWith('Win');
  const [localControlEnabled, setLocalControl] = useState(true);
  const [refusal, setRefusal] = useState('');
  const { busy, message, run } = useAction();

  const submit = () => {
    // " Blue Room " becomes "Blue Room", and " Blue-Room " as a handle becomes "blue-room".
    const melvaneName = name.trim();
    const hostHandle = handle.trim().toLowerCase();
    // One problem at a time: the handle is checked only once there is a name. Null means that both
    // can be saved.
    const problem = melvaneName === '' ? NO_NAME : validateSessionSlug(hostHandle);
    // Has to be emptied when the check passes, because a refusal hides the message of a failed
    // save in the line above the buttons.
    setRefusal(problem ?? '');
    if (problem !== null) return;
    void run(
      async () => {
        // Awaited before closing, so a failed write leaves the dialog open with what was typed.
        // Where the checkbox is not offered, false is spread, which adds no key: the patch then
        // says nothing about local control.
        await settings.write({
          melvaneName,
          hostHandle,
          hostSetupPending: false,
          ...(offersLocalControl && { localControlEnabled }),
        });
        close();
      },
      '',
      'Could not save your host details. Check that Melvane can write to its settings.',
    );
  };
  return (
    <Dialog title="Set up Melvane" onCancel={null} onSubmit={submit}>
      <TextField
        autoFocus
        required
        label="DJ or brand name"
        maxLength={120}
        refused={refusal === NO_NAME}
        value={name}
        disabled={busy}
        onChange={(event) => setName(event.target.value)}
      />
      <TextField
        required
        label="Host handle"
        minLength={3}
        maxLength={48}
        placeholder="your-brand"
        refused={refusal !== '' && refusal !== NO_NAME}
        autoCapitalize="none"
        spellCheck={false}
        value={handle}
        disabled={busy}
        onChange={(event) => setHandle(event.target.value.toLowerCase())}
      />
      <Note>
        Choose a short handle for your room. Melvane checks whether the room address is available when you start an
        internet session.
      </Note>
      {offersLocalControl && (
        <CheckBox
          label="Enable the authenticated local API and CLI"
          checked={localControlEnabled}
          disabled={busy}
          onChange={(event) => setLocalControl(event.target.checked)}
        />
      )}
      <DialogButtons problem={refusal || message}>
        <SteadyButton type="submit" tone="primary" disabled={busy}>
          Continue
        </SteadyButton>
      </DialogButtons>
    </Dialog>
  );
}
