/*
 * Makes the list of upcoming requests that control clients see. The queue from the next singer on
 * comes first, pending requests follow, and each is reduced to a few fields with its song and
 * singers looked up in the show's state.
 */
import type { ControlQueueRequest, ControlQueueView } from '../../control/queue.ts';
import type { Settings } from '../../domain/settings/settings.ts';
import { queueFromNext } from '../../domain/show/coming-up.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { performersOf } from '../../domain/show/request-status.ts';
import type { QueueRequest, ShowState } from '../../domain/show/state.ts';

const MOST_REQUESTS = 100;

/** In the order in which they will be sung, and then those that wait for approval. */
export function queueForClients(
  state: ShowState,
  settings: Settings,
  nowMs: number,
  missingSongs: ReadonlySet<string>,
): ControlQueueView {
  const { showId, hostEpoch, revision, requests } = state;
  const queue = queueFromNext(state, settings, nowMs, missingSongs);
  // Pending ones stand last, so the limit cuts them first: 95 queued and 10 pending give all 95, 5
  // pending and `truncated` true.
  const upcoming = [...queue, ...requests.filter(({ status }) => status === 'pending')];
  return {
    showId,
    hostEpoch,
    revision,
    truncated: upcoming.length > MOST_REQUESTS,
    requests: upcoming.slice(0, MOST_REQUESTS).map((request) => requestForClients(state, request)),
  };
}

function requestForClients(state: ShowState, request: QueueRequest): ControlQueueRequest {
  const { id, versionId, singerId, status } = request;
  // A version that is no longer listed still gives a row, with a substitute title.
  const { title = 'Unknown song', artist = '' } = byId.find(state.versions, versionId) ?? {};
  // Singers who aren't found become empty names, which the join leaves out.
  const names = performersOf(request).map((performer) => byId.find(state.singers, performer)?.name ?? '');
  return {
    id,
    versionId,
    singerId,
    status: status === 'pending' ? 'pending' : 'queued',
    title,
    artist,
    singer: names.filter((name) => name !== '').join(' & '),
  };
}
