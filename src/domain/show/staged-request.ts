/*
 * Replaces single requests and takes back the staged one. Its status and `stagedRequestId` change
 * together, because a valid show has them agree.
 */
import { byId } from './keyed-lists.ts';
import type { QueueRequest, ShowState } from './state.ts';

export function withRequest(state: ShowState, request: QueueRequest): ShowState {
  return { ...state, requests: byId.replace(state.requests, [request]) };
}

export function stagedRequest(state: ShowState): QueueRequest | undefined {
  return state.stagedRequestId === null ? undefined : byId.find(state.requests, state.stagedRequestId);
}

/** The staged request, if any, waits in the queue again. */
export function releaseStaged(state: ShowState): ShowState {
  const staged = stagedRequest(state);
  // A staged id that matches no request also ends here, with the state unchanged.
  if (staged === undefined) return state;
  return { ...withRequest(state, { ...staged, status: 'accepted' }), stagedRequestId: null };
}
