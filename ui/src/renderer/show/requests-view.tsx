/*
 * Puts together the page of requests: those waiting for a decision, a folded history, and the
 * songs that the library lacks. The first two lists are derived from the same requests of the show
 * and differ only in the status they look for. Accepting or rejecting sends a command and changes
 * nothing here; a row leaves the pending list when the show in the host's record says that its
 * request is no longer pending.
 */
import type { QueueRequest, RequestStatus } from '../../../../src/domain/show/state.ts';
import { DrawnRows } from '../../components/drawn-rows.tsx';
import { derived } from '../../components/live-record.ts';
import { EmptyNote } from '../../components/signs.tsx';
import { SteadyButton } from '../../components/steady-button.tsx';
import { Summary } from '../../components/summary.tsx';
import { evenRows } from '../../components/visible-rows.ts';
import { useHost, useHostState } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { isBusy } from '../host/host-state.ts';
import { Explanation, ScrollingView } from '../host/scrolling-view.tsx';
import { describeRequest } from './describe-request.ts';
import { MissingSongReviews } from './missing-song-reviews.tsx';
import { pendingRequests } from './queue.ts';
import styles from './requests-view.module.css';

/**
 * The list of missing songs uses the same `request` style with a row height of its own. A change
 * to that style has to be carried into both numbers, or rows will overlap or leave gaps.
 */
const ROW_HEIGHT = 52;

/** What the host decides on: requests that wait for a yes, and songs that guests miss. */
export function RequestsView() {
  return (
    <ScrollingView title="Requests">
      <Explanation>Review requests before they enter the rotation.</Explanation>
      <PendingRequests />
      <RequestHistory />
      <MissingSongReviews />
    </ScrollingView>
  );
}

/**
 * Lists each pending request with its two decisions. No success text is passed along with either
 * command, and both buttons are disabled for all rows while the host is busy.
 */
function PendingRequests() {
  const { sendCommand } = useHost();
  const pending = useHostState(pendingRequests);
  const busy = useHostState(isBusy);
  // The hooks stand above this return, so their order stays the same when the last request is
  // decided.
  if (pending.length === 0) return <EmptyNote>No requests waiting for review.</EmptyNote>;
  return (
    <DrawnRows
      aria-label="Requests waiting for review"
      places={evenRows(pending.length, ROW_HEIGHT)}
      rowId={(index) => pending[index]?.id}
      kept={null}
      row={(index, top) => {
        const request = pending[index];
        // Rows are asked for by index, and an index past the end of the list has no request to
        // draw.
        if (!request) return null;
        return (
          <li
            key={request.id}
            data-row={index}
            aria-posinset={index + 1}
            aria-setsize={pending.length}
            className={styles.request}
            style={{ top }}
          >
            <RequestText request={request} status={null} />
            <SteadyButton disabled={busy} onClick={() => sendCommand({ type: 'accept', requestId: request.id }, null)}>
              Accept
            </SteadyButton>
            <SteadyButton
              disabled={busy}
              onClick={() => sendCommand({ type: 'rejectRequest', requestId: request.id }, null)}
            >
              Reject
            </SteadyButton>
          </li>
        );
      }}
    />
  );
}

/**
 * The statuses that count as past. A request with any other status, such as pending or accepted,
 * stays out of the history.
 */
const PAST: readonly RequestStatus[] = ['rejected', 'withdrawn', 'removed', 'completed', 'skipped'];
/**
 * The explanation below the list spells this number out in its text, so the two have to be changed
 * together.
 */
const HISTORY_LENGTH = 50;

/** The newest first. */
const pastRequests = derived(
  ({ show }: HostState) => [show?.requests],
  (requests = []) =>
    requests
      .filter(({ status }) => PAST.includes(status))
      .slice(-HISTORY_LENGTH)
      .reverse(),
);

/**
 * The history filters first and cuts afterwards, so the limit counts past requests only. Of 60
 * past ones the last 50 in the show's order remain, and the 60th comes first. This is the newest
 * first only as long as the show lists its requests from old to new. Reversing works on the
 * filtered copy, so the show's own list keeps its order.
 */
function RequestHistory() {
  const past = useHostState(pastRequests);
  return (
    <details className={styles.history}>
      <Summary>Request history</Summary>
      {past.length === 0 ? (
        <EmptyNote>No past requests yet.</EmptyNote>
      ) : (
        <ul>
          {past.map((request) => (
            <li key={request.id} className={styles.past}>
              <RequestText request={request} status={request.status} />
            </li>
          ))}
        </ul>
      )}
      <Explanation>Showing the 50 most recent past requests.</Explanation>
    </details>
  );
}

/**
 * Serves both the pending list and the history. Pending rows pass null as status, which drops the
 * last part of the line, because there it would be the same for each row.
 */
function RequestText({ request, status }: { readonly request: QueueRequest; readonly status: string | null }) {
  const show = useHostState((state) => state.show);
  // Without a show there is nothing to look up the singer and the title in, so nothing is drawn.
  if (!show) return null;
  const { singer, title, artist } = describeRequest(show, request);
  return (
    <div className={styles.text}>
      <strong dir="auto" title={singer}>
        {singer}
      </strong>
      <p title={artist ? `${title} · ${artist}` : title}>
        <bdi>{title}</bdi>
        {artist && (
          <>
            {' · '}
            <bdi>{artist}</bdi>
          </>
        )}
        {status && ` · ${status}`}
      </p>
    </div>
  );
}
