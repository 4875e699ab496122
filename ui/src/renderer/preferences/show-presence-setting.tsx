/*
 * Reads a yes-or-no preference through the host bridge when the control appears, shows it as a
 * checkbox and writes each change straight back, with no draft or save button between. Reading and
 * saving go through one action, so a single message, busy flag and failure flag serve both.
 * Opening the documentation has an action of its own, so its failure isn't shown as a failed read
 * or save. Until a first value has arrived the checkbox is disabled, and a failed first read
 * offers another try.
 */
import { useCallback, useEffect, useId, useState } from 'react';
import { Button } from '../../components/button.tsx';
import { Note, Problem } from '../../components/signs.tsx';
import { useHost } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { ButtonRow, CheckRow } from './rows.tsx';

/** Whether the host lets the maker know when a show is active. It holds for this device, and at once. */
export function ShowPresenceSetting() {
  const { bridge } = useHost();
  const { localShowPresence } = bridge;
  /** Null: not read yet. */
  const [consent, setConsent] = useState<boolean | null>(null);
  const { busy, message, hasFailed, run } = useAction();
  const opening = useAction();
  const descriptionId = useId();

  // Stays the same function while the bridge object and the runner do, so the effect below reads
  // once instead of after each render.
  const read = useCallback(
    () => run(() => localShowPresence.get().then(setConsent), '', 'Could not read this device’s preference.'),
    [localShowPresence, run],
  );
  useEffect(() => void read(), [read]);

  // The checkbox follows what the bridge answers, not the click, so after a failed save it still
  // shows the former value. The failure text depends on the direction, because a failed switch-off
  // has still stopped reporting for this run.
  const save = (enabled: boolean) =>
    run(
      () => localShowPresence.set(enabled).then(setConsent),
      'Saved on this device.',
      enabled
        ? 'Could not save this device’s preference. Try again.'
        : 'Reporting stopped for this run. The preference could not be saved. Try again before restarting.',
    );
  const learnMore = () =>
    opening.run(bridge.showAnalyticsDocumentation, '', 'Could not open the analytics documentation.');

  return (
    <>
      <CheckRow
        label="Share local show activity"
        checked={consent === true}
        disabled={consent === null}
        aria-busy={busy && consent !== null}
        aria-describedby={descriptionId}
        onChange={(event) => void save(event.target.checked)}
      />
      <Note id={descriptionId}>
        Share when a local show is active to help Tarnwick understand how Melvane is used and improve it. While this
        computer is online, the private dashboard receives an activity signal without song titles, singer names or room
        links. Hosted Dada Rorav rooms are counted separately. Your choice applies immediately on this device.
      </Note>
      <ButtonRow>
        <Button onClick={() => void learnMore()}>Learn how we process your data</Button>
      </ButtonRow>
      <Problem>{opening.message}</Problem>
      <Problem>{hasFailed ? message : ''}</Problem>
      {hasFailed && consent === null && (
        <ButtonRow>
          <Button onClick={() => void read()}>Try again</Button>
        </ButtonRow>
      )}
      {!hasFailed && (
        <Note role="status">{consent === null ? 'Checking this device…' : busy ? 'Saving…' : message}</Note>
      )}
    </>
  );
}
