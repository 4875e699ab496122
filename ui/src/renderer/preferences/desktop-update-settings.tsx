/*
 * Shows the state of the app's own updates and the actions that fit it. The bridge supplies a
 * snapshot, at first by its status call and later by its update events, and the snapshot's phase
 * decides which buttons and which sentence appear. Checking and downloading only start the work;
 * progress and failure come back as further snapshots. Installing runs through useAction instead,
 * and its failure has a line of its own at the bottom. The choice of what happens on startup
 * belongs to the preferences draft.
 */
import type { DesktopUpdateSnapshot } from '../../../../src/bridges/desktop-updates.ts';
import type { DesktopUpdateMode } from '../../../../src/domain/settings/vocabularies.ts';
import { Problem, Spinner } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import { useTold } from '../host/told.ts';
import { useAction } from '../host/use-action.ts';
import styles from './desktop-update-settings.module.css';
import { Choice } from './draft-rows.tsx';
import { ButtonRow } from './rows.tsx';

const MODES: readonly (readonly [mode: DesktopUpdateMode, label: string])[] = [
  ['notify', 'Notify me on startup'],
  ['install', 'Download and Install'],
  ['download', 'Download Only'],
  ['off', 'Do Nothing'],
];
/** What went wrong comes as a snapshot of its own. */
const ignore = () => {};

export function DesktopUpdateSettings() {
  const { bridge } = useHost();
  const { value, take } = useTold(bridge.desktopUpdateStatus, bridge.onDesktopUpdate);
  // Until the first snapshot arrives the phase counts as idle: Check Now can be pressed, the other
  // buttons are absent and the status line is empty.
  const snapshot: DesktopUpdateSnapshot = value ?? { phase: 'idle' };
  const { message: problem, run, forget } = useAction();
  const { phase, installable } = snapshot;

  // A failure is fed into take as if the host had sent it. The phase turns from downloaded to
  // error, so Show Download disappears along with its file, and Check Now remains as the way on.
  const showDownload = () =>
    bridge.revealDesktopUpdate().catch(() =>
      take({
        phase: 'error',
        message: 'The downloaded update could not be opened. Check for updates again.',
      }),
    );
  return (
    <>
      <Choice
        of="desktopUpdateMode"
        label="Available Updates Mechanism"
        help={[
          'Update behavior help',
          'Notify me checks on startup. Download Only saves an installer for later. Download and Install applies the update when you quit normally. Do Nothing turns off automatic checks. Your system installer may ask for confirmation.',
        ]}
        choices={MODES}
      />
      <ButtonRow>
        <SteadyButton
          disabled={phase === 'unavailable' || phase === 'checking'}
          onClick={() => {
            // Removes the message of a failed install, which no snapshot would clear.
            forget();
            bridge.checkDesktopUpdate().catch(ignore);
          }}
        >
          Check Now
        </SteadyButton>
        {phase === 'available' && (
          <SteadyButton onClick={() => void bridge.downloadDesktopUpdate().catch(ignore)}>Download Update</SteadyButton>
        )}
        {phase === 'downloaded' && <SteadyButton onClick={() => void showDownload()}>Show Download</SteadyButton>}
        {installable && (phase === 'available' || phase === 'downloaded') && (
          <SteadyButton onClick={() => void run(bridge.installDesktopUpdate, '')}>Upgrade Now</SteadyButton>
        )}
      </ButtonRow>
      {phase === 'error' ? (
        <Problem>{sentenceOn(snapshot)}</Problem>
      ) : (
        <p className={styles.status} role="status">
          {phase === 'checking' && <Spinner />}
          {sentenceOn(snapshot)}
        </p>
      )}
      <Problem>{problem}</Problem>
    </>
  );
}

/**
 * A message in the snapshot wins over the phase's own sentence. Without one, phase available and
 * version 2.1.0 give “Melvane 2.1.0 is available.” Phases without a sentence, such as idle, give
 * an empty string.
 */
function sentenceOn({ phase, version, message }: DesktopUpdateSnapshot): string {
  if (message) return message;
  switch (phase) {
    case 'checking':
      return 'Checking or downloading updates…';
    case 'current':
      return 'You’re running the latest available version.';
    case 'available':
      return `Melvane ${version} is available.`;
    case 'downloaded':
      return `Melvane ${version} is ready.`;
    default:
      return '';
  }
}
