/*
 * Lays out the host's queue panel from top to bottom: heading, singers on stage, count of those
 * waiting, controls for moving entries, a hint and the queue itself. SingerRotation hands its
 * parts no props. RotationHead and UpNext read what they show from the host state through
 * useHostState.
 */
import { Badge } from '../../components/signs.tsx';
import { Tooltip } from '../../components/tooltip.tsx';
import { useHostState } from '../host/host.ts';
import { OnStage } from './on-stage.tsx';
import { QueueList } from './queue-list.tsx';
import { QueueMoves } from './queue-moves.tsx';
import styles from './singer-rotation.module.css';
import { waitingTurns } from './waiting-turns.ts';

const ABOUT_MISSING_WAITS =
  'Waits are unavailable when playback is stopped or paused, automatic advance is off, the current timing is unknown, or a song or singer is not ready.';

/** Who sings, who comes next, and the order of all who wait. */
export function SingerRotation() {
  // A missing show, a missing order and an empty order all give false here, so the hint's text
  // appears once the manual order holds at least one entry. The paragraph itself stays, empty.
  const isArranged = useHostState(({ show }) => !!show?.manualQueueOrder?.length);
  return (
    <section className={styles.rotation}>
      <RotationHead />
      <OnStage />
      <UpNext />
      <QueueMoves />
      <p className={styles.hint}>{isArranged && 'Manual order · new requests follow the arranged queue.'}</p>
      <QueueList />
    </section>
  );
}

function RotationHead() {
  const mode = useHostState((state) => state.settings.rotationMode);
  const autoApprove = useHostState((state) => state.settings.autoApprove);
  return (
    <div className={styles.head}>
      <div>
        <p>Host queue</p>
        <h2>{mode === 'singer' ? 'Singer Rotation' : 'Request Queue'}</h2>
      </div>
      <Badge>{autoApprove ? 'Auto-approve' : 'Host moderated'}</Badge>
    </div>
  );
}

function UpNext() {
  const waiting = useHostState((state) => waitingTurns(state).length);
  // Null means an unknown wait. A wait of 0 is known and doesn't count, and one null among many
  // turns is enough for the button.
  const someUnknown = useHostState((state) => waitingTurns(state).some(({ wait }) => wait === null));
  return (
    <p className={styles.upNext}>
      <span>Up next · {waiting} waiting</span>
      {someUnknown && (
        <Tooltip text={ABOUT_MISSING_WAITS}>
          <button type="button">Some waits unavailable ⓘ</button>
        </Tooltip>
      )}
    </p>
  );
}
