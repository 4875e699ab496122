/*
 * Gives the host the singer link and the switch for the internet singer screen while the room is
 * online. The room's status decides what is shown, and presses go through the action handed in by
 * the panel, so its busy flag locks these buttons together with the panel's own. Nothing is kept
 * here: a started or stopped screen shows once a new status comes down.
 */
import type { InternetRoomStatus } from '../../../../src/bridges/internet-room.ts';
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost } from '../host/host.ts';
import type { Action } from '../host/use-action.ts';
import { LinkField } from './link-field.tsx';
import styles from './live-queue-panel.module.css';

interface LiveQueueSharingProps {
  readonly status: InternetRoomStatus;
  /** The room's own. */
  readonly link: string;
  /**
   * Shared with the panel around it, so the outcome of a copy is told in the panel's condition
   * line and not beside the button.
   */
  readonly action: Action;
}

/** What the host passes on while the room is online: the way in, and the singer screen. */
export function LiveQueueSharing({ status, link, action }: LiveQueueSharingProps) {
  const { internetSessions } = useHost().bridge;
  // The defaults stand in for fields that are undefined; a null address passes through as it is.
  const { screenActive = false, screenUrl = null } = status;
  // An active screen without an address isn't shared yet: its link stays hidden, and the button
  // below still reads 'Share Internet Screen' but is disabled, so a second start can't be pressed
  // meanwhile.
  const isShared = screenActive && screenUrl !== null;
  return (
    <div className={styles.sharing}>
      <p>Anyone with this link can join. Share it with the people you want in your show.</p>
      <div className={styles.link}>
        <LinkField label="Singer link" value={link} />
        <SteadyButton
          tone="primary"
          disabled={action.busy}
          onClick={() => action.run(internetSessions.copyLink, 'Singer link copied.')}
        >
          Copy Link
        </SteadyButton>
      </div>
      <h3>Internet Singer Screen</h3>
      <p>
        Share a visual-only screen with anyone who has the full link. Audio stays at the venue. If the connection is
        lost, the last frame can remain visible for a few seconds.
      </p>
      {isShared && (
        <div className={styles.link}>
          <LinkField label="Singer screen link" value={screenUrl} />
          <SteadyButton
            disabled={action.busy}
            onClick={() => action.run(internetSessions.copyScreenLink, 'Singer-screen link copied.')}
          >
            Copy Screen Link
          </SteadyButton>
        </div>
      )}
      {/* One button for both: it keeps the focus. */}
      <SteadyButton
        disabled={action.busy || (screenActive && !isShared)}
        onClick={() => action.run(isShared ? internetSessions.stopScreen : internetSessions.startScreen, '')}
      >
        {isShared ? 'Stop Internet Screen' : 'Share Internet Screen'}
      </SteadyButton>
    </div>
  );
}
