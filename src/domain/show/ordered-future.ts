import type { RotationMode } from '../settings/vocabularies.ts';
import { holdsTurn, isQueued } from './request-status.ts';
import { returnAtMs } from './singer-availability.ts';
import type { QueueRequest, ShowState } from './state.ts';
import { SINGER_ON_HOLD } from './state.ts';

interface Candidate {
  readonly request: QueueRequest;
  readonly keys: readonly number[];
}

/** The queued requests in the order in which they will be sung. */
export function orderedFuture(state: ShowState, mode: RotationMode, nowMs = 0): readonly QueueRequest[] {
  const firstOrders = firstOrderOfSingers(state.requests);
  const places = new Map((state.manualQueueOrder ?? []).map((id, index) => [id, index]));

  const candidates: Candidate[] = [];
  state.requests.forEach((request, index) => {
    if (!isQueued(request.status)) return;
    const returnAt = Math.max(returnAtMs(state, request.singerId), returnAtMs(state, request.coSingerId ?? null));
    const isAway = returnAt > nowMs || returnAt === SINGER_ON_HOLD;
    const order = request.order ?? 0;
    const position = request.singerId === null ? order : (firstOrders.get(request.singerId) ?? order);
    const keys = [
      request.id === state.stagedRequestId ? 0 : 1,
      isAway ? returnAt : 0,
      request.id === state.promotedRequestId ? 0 : 1,
      places.get(request.id) ?? places.size,
      ...(mode === 'fifo' ? [index] : [request.round ?? 0, position, order]),
    ];
    candidates.push({ request, keys });
  });
  return candidates.sort(byKeys).map((candidate) => candidate.request);
}

function byKeys(left: Candidate, right: Candidate): number {
  for (let index = 0; index < left.keys.length; index += 1) {
    const difference = (left.keys[index] ?? 0) - (right.keys[index] ?? 0);
    if (difference !== 0) return difference;
  }
  return 0;
}

/** Where each singer first entered the rotation. */
function firstOrderOfSingers(requests: readonly QueueRequest[]): ReadonlyMap<string, number> {
  const orders = new Map<string, number>();
  for (const { singerId, order, status } of requests) {
    if (singerId === null || order === null || !holdsTurn(status)) continue;
    const known = orders.get(singerId);
    if (known === undefined || order < known) orders.set(singerId, order);
  }
  return orders;
}
