import { useEffect, useId, useState } from 'react';
import { Button } from '../../components/button.tsx';
import { Note, Problem } from '../../components/signs.tsx';
import { useHost } from '../host/host.ts';
import { ButtonRow, CheckRow } from './rows.tsx';

/** Whether the host lets the maker know when a show is active. It holds for this device, and at once. */
export function ShowPresenceSetting() {
  const { bridge } = useHost();
  const { localShowPresence } = bridge;
  /** Null: not read yet. */
  const [consent, setConsent] = useState<boolean | null>(null);
  const [reading, setReading] = useState(0);
  const [state, setState] = useState<'' | 'saving' | 'saved'>('');
  const [problem, setProblem] = useState('');
  const descriptionId = useId();

  // biome-ignore lint/correctness/useExhaustiveDependencies: each further reading asks again.
  useEffect(() => {
    let isWanted = true;
    setProblem('');
    localShowPresence.get().then(
      (saved) => isWanted && setConsent(saved),
      () => isWanted && setProblem('Could not read this device’s preference.'),
    );
    return () => {
      isWanted = false;
    };
  }, [localShowPresence, reading]);

  const save = async (enabled: boolean) => {
    if (state === 'saving' || consent === null) return;
    setState('saving');
    setProblem('');
    try {
      setConsent(await localShowPresence.set(enabled));
      setState('saved');
    } catch {
      setState('');
      setProblem(
        enabled
          ? 'Could not save this device’s preference. Try again.'
          : 'Reporting stopped for this run. The preference could not be saved. Try again before restarting.',
      );
    }
  };
  const learnMore = () =>
    bridge.showAnalyticsDocumentation().catch(() => setProblem('Could not open the analytics documentation.'));

  return (
    <>
      <CheckRow
        label="Share local show activity"
        checked={consent === true}
        disabled={consent === null}
        aria-busy={state === 'saving'}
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
      <Problem>{problem}</Problem>
      {problem !== '' && consent === null && (
        <ButtonRow>
          <Button onClick={() => setReading((count) => count + 1)}>Try again</Button>
        </ButtonRow>
      )}
      {problem === '' && <Note role="status">{statusText(state, consent)}</Note>}
    </>
  );
}

function statusText(state: '' | 'saving' | 'saved', consent: boolean | null): string {
  if (state === 'saving') return 'Saving…';
  if (consent === null) return 'Checking this device…';
  return state === 'saved' ? 'Saved on this device.' : '';
}
