import { byId } from './keyed-lists.ts';
import { holdsTurn } from './request-status.ts';
import type { QueueRequest, ShowState } from './state.ts';

/** Gives a request of the show its turn: a singer has at most one in each round. */
export function acceptRequest(state: ShowState, request: QueueRequest): ShowState {
  const { id, singerId } = request;
  const taken = new Set<number | null>();
  if (singerId !== null) {
    for (const other of state.requests) {
      if (other.singerId === singerId && other.id !== id && holdsTurn(other.status)) taken.add(other.round);
    }
  }
  let round = state.currentRound + (state.finalTurnBegun ? 1 : 0);
  while (taken.has(round)) round += 1;
  return {
    ...state,
    requests: byId.replace(state.requests, [{ ...request, status: 'accepted', round, order: state.nextOrder }]),
    nextOrder: state.nextOrder + 1,
  };
}
