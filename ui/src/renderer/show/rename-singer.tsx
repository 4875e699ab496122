/*
 * A small form that gives a singer another name. It keeps a draft of its own, sends the trimmed
 * text through renameSinger, and closes only when that succeeds; after a refusal the draft stays
 * and can be edited again.
 */
import { useState } from 'react';
import { isVisibleName } from '../../../../src/domain/show/singer-name.ts';
import type { Singer } from '../../../../src/domain/show/state.ts';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import styles from './rename-singer.module.css';
import { renameSinger } from './singer-actions.ts';

/** In place of the singer's row. */
export function RenameSinger({ singer, onClose }: { readonly singer: Singer; readonly onClose: () => void }) {
  const host = useHost();
  const busy = useHostState(isBusy);
  // The prop is only the starting value: a name that changes elsewhere in the meantime doesn't
  // overwrite what is being typed.
  const [name, setName] = useState(singer.name);
  const wanted = name.trim();
  const [saving, setSaving] = useState(false);
  const submit = async () => {
    // The form's submit handler leads here, so the conditions are checked again and not left to
    // the look of the button.
    if (busy || !isVisibleName(wanted)) return;
    // Makes the field read-only while the answer is awaited, so that the text on screen stays the
    // one that was sent.
    setSaving(true);
    // After success `saving` is left as it is, because the form closes. Only a failure gives the
    // field back.
    if (await renameSinger(host, singer.id, wanted)) onClose();
    else setSaving(false);
  };
  return (
    <form
      className={styles.rename}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew.
        event.preventDefault();
        void submit();
      }}
      onKeyDown={(event) => {
        // Escape follows the same rule as the Cancel button and does nothing while the host is
        // busy.
        if (event.key === 'Escape' && !busy) onClose();
      }}
    >
      <input
        // biome-ignore lint/a11y/noAutofocus: the host has just asked to write here.
        autoFocus
        required
        aria-label="New singer name"
        maxLength={100}
        autoComplete="off"
        value={name}
        readOnly={saving}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setName(event.target.value)}
      />
      <SteadyButton type="submit" tone="primary" disabled={busy || !isVisibleName(wanted) || wanted === singer.name}>
        Save Name
      </SteadyButton>
      <SteadyButton disabled={busy} onClick={onClose}>
        Cancel
      </SteadyButton>
    </form>
  );
}
