/*
 * Shows a button that switches the internet room on and off, provided a relay is set. The bridge's
 * status drives its pressed, busy and disabled looks, and a press is handed to toggleLiveQueue,
 * which decides what it does.
 */
import type { InternetRoomStatus } from '../../../../src/bridges/internet-room.ts';
import { IconButton } from '../../components/button.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { shortcutHint } from '../host/shortcuts.ts';
import { useTold } from '../host/told.ts';
import { toggleLiveQueue } from './toggle-live-queue.ts';

/**
 * Keyed by the state type, so a new state without a sentence fails the type check. A failed room
 * reads as off here.
 */
const SENTENCES: Readonly<Record<InternetRoomStatus['state'], string>> = {
  stopped: 'Dada Rorav is off.',
  starting: 'Starting Dada Rorav.',
  online: 'Dada Rorav is active.',
  reconnecting: 'Reconnecting Dada Rorav.',
  stopping: 'Stopping Dada Rorav.',
  failed: 'Dada Rorav is off.',
};

/** Starts and ends the internet room from anywhere in the window. */
export function LiveQueueToggle() {
  const hasRelay = useHostState(({ relayOrigin }) => relayOrigin !== null);
  return hasRelay && <Toggle />;
}

/**
 * Kept apart from LiveQueueToggle so that the status is asked for and subscribed to only when
 * there is a relay; hooks can't be skipped within one component.
 */
function Toggle() {
  const host = useHost();
  const hint = useHostState(({ shortcuts }) => shortcutHint(shortcuts, 'Toggle Dada Rorav', 'toggleRemoteRoom'));
  const { value: status } = useTold(host.bridge.internetSessions.status, host.bridge.internetSessions.subscribe);
  // An unknown status reads as stopped, while the missing available flag keeps the button
  // disabled.
  const state = status?.state ?? 'stopped';
  return (
    <IconButton
      icon="remote-room"
      label="Toggle Dada Rorav"
      tip={`${hint}. ${SENTENCES[state]}`}
      aria-pressed={state === 'online' || state === 'reconnecting'}
      busy={state === 'starting' || state === 'stopping'}
      disabled={!status?.available}
      onClick={({ timeStamp }) => toggleLiveQueue(host, timeStamp)}
    />
  );
}
