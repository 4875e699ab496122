/*
 * Shows a local-network room with its invitation, its singers and the button that closes it. The
 * status comes from the parent and is drawn as it is; buttons call the bridge through the shared
 * action, which locks them while it is busy. The invitation part stays in place when no invitation
 * exists, with its fields emptied and its buttons disabled, so the layout doesn't jump under the
 * host's hand.
 */
import { useMemo, useRef } from 'react';
import type { LanRoomStatus } from '../../../../src/bridges/lan-room.ts';
import { liveQueueQrImage } from '../../components/live-queue-qr-image.ts';
import { SteadyButton } from '../../components/steady-button.tsx';
import { themeOf } from '../host/appearance.ts';
import { useHost, useHostState } from '../host/host.ts';
import type { Action } from '../host/use-action.ts';
import { ConnectedSingers } from './connected-singers.tsx';
import styles from './lan-room.module.css';
import { INVITATION_SECONDS } from './lan-room-setup.tsx';
import { LinkField } from './link-field.tsx';
import { RoomMessage } from './room-message.tsx';

interface OpenLanRoomProps {
  readonly status: LanRoomStatus;
  readonly action: Action;
}

/**
 * Built once for the module, as creating a formatter costs far more than using it. The undefined
 * locale means the default one of the runtime.
 */
const clockTime = new Intl.DateTimeFormat(undefined, { timeStyle: 'short' });

export function OpenLanRoom({ status, action }: OpenLanRoomProps) {
  const { remote } = useHost().bridge;
  const { guests, message } = status;
  // Closing is offered for an open room and for a failed one; in other states the button is there
  // but disabled.
  const isOpen = status.room === 'open';
  return (
    <div className={styles.room}>
      <div className={styles.sharing}>
        {message ? (
          <p className={styles.failed} role="alert">
            {message}
          </p>
        ) : (
          <p>Anyone with this link can join. Share it with the people you want in your show.</p>
        )}
        <Invitation status={status} action={action} />
      </div>
      <ConnectedSingers
        guests={guests}
        disabled={action.busy}
        onRemove={(singerId) => action.run(() => remote.revokeGuest(singerId), '')}
      />
      <footer>
        <SteadyButton
          tone="danger"
          disabled={action.busy || (!isOpen && status.room !== 'failed')}
          onClick={() => action.run(remote.closeRoom, '')}
        >
          Close Room
        </SteadyButton>
      </footer>
    </div>
  );
}

/** Without one, everything keeps its place. */
function Invitation({ status: { invitation, room }, action }: OpenLanRoomProps) {
  const { remote } = useHost().bridge;
  const theme = useHostState(themeOf);
  // Empty without an invitation: the link field is then drawn blank instead of being removed.
  const link = invitation?.link ?? '';
  // An empty link short-circuits to '', so no code is drawn for it. The image is made anew when
  // the link or the theme changes, not on each render.
  const code = useMemo(() => link && liveQueueQrImage(link, theme), [link, theme]);
  // Remembers the newest image beyond the invitation it belonged to. After a revocation the link
  // is '' and code is '', but the img element keeps its old source and is merely hidden.
  const lastCode = useRef(code);
  // Updated during the render, so a new code is shown in this same pass; an empty one must not
  // overwrite what is remembered.
  if (code) lastCode.current = code;
  // A new invitation needs just an open room; copying and revoking also need one that exists.
  const isOff = action.busy || room !== 'open';
  return (
    <div className={styles.invitation}>
      <div className={styles.code}>
        {lastCode.current && <img src={lastCode.current} alt="Singer link" hidden={!code} />}
      </div>
      <div className={styles.link}>
        <LinkField label="Singer link" value={link} />
        <SteadyButton
          disabled={isOff || !invitation}
          onClick={() => action.run(remote.copyInvitation, 'Singer link copied.')}
        >
          Copy Link
        </SteadyButton>
        <p>{invitation && `Ends at ${clockTime.format(invitation.endsAt)}`}</p>
        <SteadyButton
          disabled={isOff}
          onClick={() => action.run(async () => void (await remote.createInvitation(INVITATION_SECONDS)), '')}
        >
          New Invitation
        </SteadyButton>
        <SteadyButton disabled={isOff || !invitation} onClick={() => action.run(remote.revokeInvitations, '')}>
          Revoke Invitation
        </SteadyButton>
        <RoomMessage action={action} doing="" />
      </div>
    </div>
  );
}
