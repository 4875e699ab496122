import type { ControlQueueRequest, ControlQueueView } from '../../control/queue.ts';
import type { RotationMode } from '../../domain/settings/vocabularies.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { orderedFuture } from '../../domain/show/ordered-future.ts';
import { performersOf } from '../../domain/show/request-status.ts';
import type { QueueRequest, ShowState } from '../../domain/show/state.ts';

const MOST_REQUESTS = 100;

/** In the order in which they will be sung, and then those that wait for approval. */
export function queueForClients(state: ShowState, mode: RotationMode, nowMs: number): ControlQueueView {
  const { showId, hostEpoch, revision, requests } = state;
  const upcoming = [...orderedFuture(state, mode, nowMs), ...requests.filter(({ status }) => status === 'pending')];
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
  const { title = 'Unknown song', artist = '' } = byId.find(state.versions, versionId) ?? {};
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
