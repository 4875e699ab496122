/*
 * Lets the host start and stop sharing the singer display on the local network and shows the
 * addresses where it is found. The wish to share is a setting, while what really happens is a
 * status that the panel asks for every two seconds and after its own actions. The two can differ,
 * for instance when the port can't be opened, and the main button is chosen from both.
 */
import { useEffect, useState } from 'react';
import type { SingerScreenStatus } from '../../../../src/bridges/singer-screens.ts';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { useAction } from '../host/use-action.ts';
import styles from './lan-singer-screens-panel.module.css';

const ASK_EVERY_MS = 2000;

/** Shares the singer display with browsers on the local network, and tells where they find it. */
export function LanSingerScreensPanel() {
  const { bridge, settings } = useHost();
  const { singerScreens } = bridge;
  const enabled = useHostState((state) => state.settings.singerScreenEnabled);
  const port = useHostState((state) => state.settings.singerScreenPort);
  // Null until the first answer, and the main button stays disabled that long.
  const [status, setStatus] = useState<SingerScreenStatus | null>(null);
  // Kept apart from the status, so a failed question adds a notice and leaves the last known
  // addresses on view.
  const [isUnreadable, setIsUnreadable] = useState(false);
  const { busy, message, run } = useAction();

  // biome-ignore lint/correctness/useExhaustiveDependencies: another port or wish is answered at once.
  useEffect(() => {
    // An answer may come after the panel has closed or the port has changed. This flag belongs to
    // one run of the effect, so an answer to an older question is dropped.
    let isShown = true;
    const ask = () =>
      singerScreens.status().then(
        (next) => {
          if (!isShown) return;
          setStatus(next);
          setIsUnreadable(false);
        },
        () => isShown && setIsUnreadable(true),
      );
    // The interval first fires after 2000 ms, so the first question is put by hand.
    ask();
    const timer = setInterval(ask, ASK_EVERY_MS);
    return () => {
      isShown = false;
      clearInterval(timer);
    };
  }, [singerScreens, enabled, port]);

  // The action's own answer becomes the status, so the panel needn't wait for the next question to
  // show it.
  const act = (action: () => Promise<SingerScreenStatus>, failure: string) =>
    run(() => action().then(setStatus), '', failure);
  const retry = () => act(singerScreens.retry, 'Could not retry sharing.');
  // After an error the wish still stands while the setting is on, so the button offers to stop. An
  // error with the setting off offers a start.
  const isSharing = status?.status === 'running' || (status?.status === 'error' && enabled);
  const toggle = () => {
    // The setting is on already, so writing it again would bring no change. Trying once more is
    // what is left.
    if (!isSharing && enabled) return retry();
    return act(async () => {
      // Written before the status is asked, so that the answer can reflect the new wish. From a
      // running state this writes false, from a stopped one true.
      await settings.write({ singerScreenEnabled: !isSharing });
      return singerScreens.status();
    }, 'Could not change singer-screen sharing.');
  };
  // Doesn't go through act, because copying yields no status to show.
  const copy = (address: string) =>
    run(() => singerScreens.copyUrl(address), 'Singer-screen link copied.', 'Could not copy the link.');

  // The advice depends on whether each address is a loopback one. An empty list passes that test
  // as well, so it too is told as only this computer being available.
  return (
    // biome-ignore lint/a11y/useSemanticElements: it is no form.
    <div className={styles.panel} role="group" aria-label="LAN singer screens">
      <h3>LAN Singer Screens</h3>
      <p className={styles.note}>Share lyrics on this network. Audio stays on the host.</p>
      <SteadyButton tone={isSharing ? 'plain' : 'primary'} disabled={busy || !status} onClick={toggle}>
        {isSharing ? 'Stop Singer-Screen Sharing' : 'Start Singer-Screen Sharing'}
      </SteadyButton>
      {status?.status === 'running' && (
        <>
          <p>{`${status.viewers} / ${status.maximumViewers} browsers connected · port ${status.port}`}</p>
          {status.urls.map((address) => (
            <div key={address} className={styles.link}>
              <input
                readOnly
                value={address}
                aria-label={`Singer screen address ${address}`}
                onFocus={({ currentTarget }) => currentTarget.select()}
              />
              <SteadyButton onClick={() => copy(address)}>Copy Link</SteadyButton>
            </div>
          ))}
          <p className={styles.note}>
            {status.urls.every(isLoopback)
              ? 'Only this computer is available. No private LAN adapter could be verified. Check Windows network settings and retry.'
              : 'Use a LAN address on your venue network. Loopback (127.0.0.1) works only on this computer.'}
          </p>
          <SteadyButton disabled={busy} onClick={retry}>
            Refresh Addresses
          </SteadyButton>
        </>
      )}
      {status?.status === 'error' && (
        <>
          <p className={styles.failed} role="alert">
            {status.message ??
              'Could not open the singer-screen port. Choose a different port in Preferences → Singer Display.'}
          </p>
          <SteadyButton disabled={busy} onClick={retry}>
            Retry Sharing
          </SteadyButton>
        </>
      )}
      {(message || isUnreadable) && <p role="status">{message || 'Singer-screen sharing status is unavailable.'}</p>}
      <p className={styles.note}>
        Anyone who can reach this LAN port can view the singer screen while sharing is enabled. It does not expose host
        controls. Keep the port private to the venue; internet remote requests use a separate Remote Session link.
      </p>
    </div>
  );
}

const isLoopback = (address: string) => address.includes('127.0.0.1') || address.includes('[::1]');
