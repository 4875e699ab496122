import { useState } from 'react';
import { DEFAULT_SETTINGS } from '../../../../src/domain/settings/default-settings.ts';
import { validateSessionSlug } from '../../../../src/shared/session-link.ts';
import { Button } from '../../components/button.tsx';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import { CheckBox, TextField } from '../../components/field.tsx';
import { Note } from '../../components/signs.tsx';
import { useHost } from '../host/host.ts';

/** Asks a new host for a name and a handle. Only saving them ends it. */
export function HostSetupDialog() {
  const { state, settings, closeDialog } = useHost();
  const [name, setName] = useState(() => {
    const { melvaneName } = state.current.settings;
    return melvaneName === DEFAULT_SETTINGS.melvaneName ? '' : melvaneName;
  });
  const [handle, setHandle] = useState(state.current.settings.hostHandle);
  const offersLocalControl = !navigator.platform.startsWith('Win');
  const [localControlEnabled, setLocalControl] = useState(true);
  const [message, setMessage] = useState('');
  const [refused, setRefused] = useState<'name' | 'handle' | null>(null);
  const [saving, setSaving] = useState(false);

  const submit = async () => {
    if (saving) return;
    const melvaneName = name.trim();
    const hostHandle = handle.trim().toLowerCase();
    const problem = melvaneName === '' ? 'Enter your DJ or brand name.' : validateSessionSlug(hostHandle);
    setMessage(problem ?? '');
    setRefused(problem === null ? null : melvaneName === '' ? 'name' : 'handle');
    if (problem) return;
    setSaving(true);
    try {
      await settings.write({
        melvaneName,
        hostHandle,
        hostSetupPending: false,
        ...(offersLocalControl && { localControlEnabled }),
      });
      closeDialog('hostSetup');
    } catch {
      setMessage('Could not save your host details. Check that Melvane can write to its settings.');
      setSaving(false);
    }
  };
  return (
    <Dialog title="Set up Melvane" onCancel={null} onSubmit={submit}>
      <TextField
        autoFocus
        required
        label="DJ or brand name"
        maxLength={120}
        refused={refused === 'name'}
        value={name}
        onChange={(event) => setName(event.target.value)}
      />
      <TextField
        required
        label="Host handle"
        minLength={3}
        maxLength={48}
        placeholder="your-brand"
        refused={refused === 'handle'}
        autoCapitalize="none"
        spellCheck={false}
        value={handle}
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
          onChange={(event) => setLocalControl(event.target.checked)}
        />
      )}
      <DialogButtons problem={message}>
        <Button type="submit" tone="primary" disabled={saving}>
          Continue
        </Button>
      </DialogButtons>
    </Dialog>
  );
}
