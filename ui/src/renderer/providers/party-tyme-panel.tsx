/*
 * Shows the host's Party Tyme account: its condition, the buttons to connect, retry or sign out,
 * and the songs being prepared. The account is read from the shared host state, so the panel keeps
 * no copy of it. One action is shared by the buttons and the song list, which lets a running call
 * disable them together and puts its message in the panel's problem line.
 */
import type { PartyTymeStatus } from '../../../../src/bridges/karaoke-providers.ts';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { AccountPanel } from './account-panel.tsx';
import { preparedSongsOf, SongPreparationList } from './song-preparation-list.tsx';

const CREDENTIALS =
  'Choose a private text file with one username:password line for your Party Tyme consumer Premium account. A JSON file with username or email and password also works. Melvane remembers the verified credentials only when your operating system can encrypt them.';
/**
 * Two phases share one text, so the label stays the same when a download ends and its check
 * begins.
 */
const PHASES = { authorizing: 'Checking Account', downloading: 'Preparing Video', checking: 'Preparing Video' };

/**
 * Built once outside the component, so each render hands the list the same selector.
 */
const preparedSongs = preparedSongsOf('partytyme');

/**
 * Which buttons stand here follows from the status. Plainly disconnected gives Connect alone;
 * disconnected with retrySavedSignIn gives Connect, Retry and Sign Out; connected gives Reconnect
 * and Sign Out.
 */
export function PartyTymePanel() {
  const { signIn, retrySavedSignIn, signOut } = useHost().bridge.partyTyme;
  const status = useHostState(({ partyTyme }) => partyTyme);
  const { state, persistence, premium } = status;
  const action = useAction();
  const isConnected = state === 'connected';
  // The status can say connecting while no press of this panel is running, so busy alone would
  // leave the buttons live.
  const isOff = action.busy || state === 'connecting';
  return (
    <AccountPanel
      name="Party Tyme"
      explanation="Connect your consumer Karaoke Premium account to search and queue songs."
      status={status}
      condition={conditionOf(status)}
      isWanting={state === 'expired' || (isConnected && !premium)}
      note={isConnected ? NOTES[persistence] : null}
      problem={action.message}
      buttons={
        <>
          <SteadyButton
            tip={CREDENTIALS}
            disabled={isOff}
            onClick={() =>
              void action.run(
                signIn,
                '',
                'Choose a readable private credentials file containing one username:password line.',
              )
            }
          >
            {isConnected ? 'Reconnect Party Tyme…' : 'Connect Party Tyme…'}
          </SteadyButton>
          {!isConnected && status.retrySavedSignIn && (
            <SteadyButton
              disabled={isOff}
              onClick={() => void action.run(retrySavedSignIn, '', 'Could not check your saved sign-in. Try again.')}
            >
              Retry Saved Sign-In
            </SteadyButton>
          )}
          {(isConnected || state === 'expired' || status.retrySavedSignIn) && (
            <SteadyButton
              disabled={isOff}
              onClick={() => void action.run(signOut, '', 'Could not finish signing out.')}
            >
              Sign Out
            </SteadyButton>
          )}
        </>
      }
    >
      {isConnected && (
        <SongPreparationList
          select={preparedSongs}
          nameOf={({ title }) => title}
          phases={PHASES}
          barLabel="Party Tyme preparation"
          retryFailed="Connect and retry this recording."
          action={action}
        />
      )}
    </AccountPanel>
  );
}

/**
 * Keyed by the status type, so a new kind of persistence doesn't compile until it has a sentence.
 */
const NOTES: Readonly<Record<PartyTymeStatus['persistence'], string>> = {
  'os-protected': 'Sign-in is remembered securely on this computer.',
  'memory-only': 'Sign-in lasts until the app closes; secure storage is unavailable.',
};

function conditionOf({ state, premium }: PartyTymeStatus): string {
  switch (state) {
    case 'connected':
      // Being signed in is not enough: without premium the panel is also marked as wanting.
      return premium ? 'Signed In · Premium' : 'Signed In · Premium Required';
    case 'connecting':
      return 'Connecting…';
    case 'expired':
      return 'Sign-In Expired';
    default:
      return 'Not Signed In';
  }
}
