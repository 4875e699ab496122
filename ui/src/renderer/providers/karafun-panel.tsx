/*
 * Shows the host's KaraFun account and, once signed in, the preparation of its songs. The status
 * comes from the host's state and decides the wording, the buttons and the note, while the buttons
 * only start bridge calls and don't set the status themselves. One action serves the buttons and
 * the song list, so they share a busy flag and one place for problems.
 */
import type { ProviderAccountStatus } from '../../../../src/bridges/karaoke-providers.ts';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import { AccountPanel } from './account-panel.tsx';
import { preparedSongsOf, SongPreparationList } from './song-preparation-list.tsx';

/**
 * Shown as the tip of the credentials button. It tells the host that the form is only filled in
 * and that submitting it is left to him.
 */
const CREDENTIALS =
  'Choose a private text file with one username:password line. Melvane fills the official KaraFun form and can remember the details in your operating system’s secure storage. Submit the form yourself.';
const PHASES = { authorizing: 'Checking Account', downloading: 'Downloading Song', checking: 'Verifying Song' };
/**
 * Typed over the states of an account, so a new state doesn't compile until it has a name here.
 */
const CONDITIONS: Readonly<Record<ProviderAccountStatus['state'], string>> = {
  connected: 'Signed In',
  connecting: 'Signing In…',
  expired: 'Sign-In Expired',
  disconnected: 'Not Signed In',
};

/**
 * Made once, outside the component, so the list gets the same selector at each render.
 */
const preparedSongs = preparedSongsOf('karafun');

export function KaraFunPanel() {
  const { signIn, signInWithCredentials, retrySavedSignIn, signOut } = useHost().bridge.karaFun;
  const status = useHostState(({ karaFun }) => karaFun);
  // Renamed because the bridge function above has the same name. This one is the flag that a saved
  // sign-in exists to be retried.
  const { state, retrySavedSignIn: hasSaved } = status;
  const action = useAction();
  const isConnected = state === 'connected';
  // Locks the buttons both during a call made here and while the host reports 'connecting', which
  // can outlast or precede such a call.
  const isOff = action.busy || state === 'connecting';
  // Buttons follow the state. Disconnected with nothing saved gives the two ways to sign in.
  // Expired adds Sign Out to them, so that the old session can be dropped without renewing it.
  // Connected leaves Sign Out, and a saved sign-in adds the retry button in any state.
  return (
    <AccountPanel
      name="KaraFun"
      explanation="Search and queue with your existing subscription."
      status={status}
      condition={CONDITIONS[state]}
      isWanting={state === 'expired'}
      note={noteOn(status)}
      problem={action.message}
      buttons={
        <>
          {hasSaved && (
            <SteadyButton
              disabled={isOff}
              onClick={() => void action.run(retrySavedSignIn, '', 'Could not check your saved sign-in. Try again.')}
            >
              Retry Saved Sign-In
            </SteadyButton>
          )}
          {!isConnected && (
            <>
              <SteadyButton
                disabled={isOff}
                onClick={() =>
                  void action.run(signIn, '', 'Sign-in did not finish. Retry in the KaraFun sign-in window.')
                }
              >
                Sign In to KaraFun
              </SteadyButton>
              <SteadyButton
                tip={CREDENTIALS}
                disabled={isOff}
                onClick={() =>
                  void action.run(
                    signInWithCredentials,
                    '',
                    'Choose a readable private credentials file containing one username:password line.',
                  )
                }
              >
                Use Credentials File…
              </SteadyButton>
            </>
          )}
          {(isConnected || state === 'expired' || hasSaved) && (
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
          nameOf={({ artist, title }) => (artist ? `${artist} — ${title}` : title)}
          phases={PHASES}
          barLabel="KaraFun download"
          retryFailed="Sign in and retry this recording."
          action={action}
        />
      )}
    </AccountPanel>
  );
}

/**
 * An expired session is explained first. The remaining states get no note unless connected, since
 * how long a sign-in lasts matters only once there is one.
 */
function noteOn({ state, persistence }: ProviderAccountStatus): string | null {
  if (state === 'expired') {
    return 'KaraFun rejected the saved session. Open its sign-in window to renew it. A saved credentials file can fill the form for you.';
  }
  if (state !== 'connected') return null;
  // Anything other than 'os-protected' is described as lasting until the app closes, so a new kind
  // of persistence would get that text too.
  return persistence === 'os-protected'
    ? 'Sign-in is remembered securely on this computer.'
    : 'Secure session storage is unavailable; sign-in lasts until the app closes.';
}
