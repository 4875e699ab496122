/*
 * Shows a check box for each host panel and writes the whole set of flags to the settings with
 * each change. During a write the boxes show what was asked for, otherwise what the settings hold.
 */
import { useState } from 'react';
import {
  DEFAULT_HOST_VISIBLE_PANELS,
  HOST_PANELS,
  type HostVisiblePanels,
} from '../../../../src/domain/settings/host-layout.ts';
import { Button } from '../../components/button.tsx';
import { Dialog, DialogButtons } from '../../components/dialog.tsx';
import { CheckBox } from '../../components/field.tsx';
import type { OpenDialog } from '../host/dialogs.ts';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';

/** Each change acts and is saved at once. */
export function VisiblePanelsDialog({ close }: OpenDialog<'visiblePanels'>) {
  const { settings } = useHost();
  const saved = useHostState((state) => state.settings.hostVisiblePanels);
  const [wanted, setWanted] = useState(saved);
  const { busy, message, run } = useAction();
  // With the queue just unticked, wanted already says false while saved may still say true. Once
  // the write has ended saved decides again, so a failed write puts the tick back.
  const panels = busy ? wanted : saved;

  // The check for busy is needed because aria-disabled doesn't stop clicks. Callers pass a
  // complete set, so changing one flag keeps the others.
  const save = (hostVisiblePanels: HostVisiblePanels) => {
    if (busy) return;
    setWanted(hostVisiblePanels);
    void run(
      () => settings.write({ hostVisiblePanels }),
      '',
      'Could not save the panel visibility. Check that Melvane can write to its settings file.',
    );
  };
  // Cancel and Done both end here, and neither closes the dialog during a write.
  const end = () => busy || close();
  // Not really disabled during a save: the focus would be lost with each change.
  const waiting = busy ? { 'aria-disabled': true } : {};
  return (
    <Dialog title="Choose Visible Panels" onCancel={end} onSubmit={end}>
      <div>
        {HOST_PANELS.map(({ id, label }) => (
          <CheckBox
            key={id}
            label={label}
            checked={panels[id]}
            onChange={(event) => save({ ...saved, [id]: event.target.checked })}
            {...waiting}
          />
        ))}
      </div>
      <DialogButtons problem={message}>
        <Button onClick={() => save(DEFAULT_HOST_VISIBLE_PANELS)} {...waiting}>
          Reset Visible Panels
        </Button>
        <Button type="submit" tone="primary" {...waiting}>
          Done
        </Button>
      </DialogButtons>
    </Dialog>
  );
}
