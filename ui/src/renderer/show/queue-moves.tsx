/*
 * Moves the chosen request by buttons, as an alternative to dragging. The ordered queue and the
 * chosen request come from the host's record, and each button derives from them either its command
 * or the sentence why it can't be used now. Moving and promoting go through moveTurn, which marks
 * the request as moved while the command runs, whereas restoring the automatic order is a plain
 * command.
 */
import { SteadyButton } from '../../components/steady-button.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { moveTurn } from './move-turn.ts';
import { isSongAllowed, orderedQueue, selectedRequest } from './queue.ts';
import styles from './queue-moves.module.css';

/** Moves the chosen turn of the rotation. */
export function QueueMoves() {
  const host = useHost();
  const busy = useHostState(isBusy);
  const queue = useHostState(orderedQueue);
  const chosen = useHostState(selectedRequest);
  const canPromote = useHostState(
    (state) =>
      chosen?.status === 'accepted' &&
      isSongAllowed(state, chosen.versionId) &&
      state.show?.promotedRequestId !== chosen.id,
  );
  // An empty manual order counts as none, so without a promoted request the queue is then in its
  // automatic order.
  const isArranged = useHostState(({ show }) => !!show?.manualQueueOrder?.length || !!show?.promotedRequestId);

  // This reason comes before the others on each button that needs a choice, so the position -1
  // below never decides what is said.
  const notChosen = chosen ? null : 'Choose a request in the list first.';
  // Searching by identity works because selectedRequest picks its result out of this same queue.
  const at = chosen ? queue.indexOf(chosen) : -1;
  // A request is placed before another one, hence the uneven steps below. In A, B, C, D, moving C
  // up puts it before B, at `at - 1`. Moving B down puts it before D, at `at + 2`, since before C
  // is where it stands already. Moving C down finds nothing at that index, and null means the end.
  const move = (beforeRequestId: string | null) =>
    chosen && moveTurn(host, { type: 'moveRequest', requestId: chosen.id, beforeRequestId }, null);
  return (
    <div className={styles.moves}>
      <SteadyButton
        disabled={busy}
        reason={notChosen ?? (canPromote ? null : 'This request can’t be promoted now.')}
        onClick={() =>
          chosen &&
          moveTurn(
            host,
            { type: 'promoteRequest', requestId: chosen.id },
            'Request promoted to the front of the waiting queue.',
          )
        }
      >
        Promote selected
      </SteadyButton>
      <SteadyButton
        disabled={busy}
        reason={notChosen ?? (at > 0 ? null : 'This request is the first already.')}
        onClick={() => move(queue[at - 1]?.id ?? null)}
      >
        Move up
      </SteadyButton>
      <SteadyButton
        disabled={busy}
        reason={notChosen ?? (at < queue.length - 1 ? null : 'This request is the last already.')}
        onClick={() => move(queue[at + 2]?.id ?? null)}
      >
        Move down
      </SteadyButton>
      <SteadyButton
        disabled={busy}
        reason={isArranged ? null : 'The queue is in its automatic order.'}
        onClick={() => host.sendCommand({ type: 'resetQueueOrder' }, 'Automatic queue order restored.')}
      >
        Automatic order
      </SteadyButton>
    </div>
  );
}
