import type { Settings } from '../settings/settings.ts';
import { NO_MISSING_SONGS, turnObstacle } from './coming-up.ts';
import type { QueueRequest, ShowState } from './state.ts';

const EVERYBODY_IS_BACK = Number.POSITIVE_INFINITY;

/** A start of a later round begins that round, unless someone still waits for a turn in an earlier one. */
export function advanceRound(state: ShowState, started: QueueRequest, settings: Partial<Settings>): ShowState {
  const round = started.round ?? 0;
  if (round <= state.currentRound || isAnyoneWaiting(state, (other) => other < round, settings)) return state;
  return { ...state, currentRound: round, finalTurnBegun: false };
}

/** Once no singer waits in the current round, new requests go to the next one. */
export function beginFinalTurn(state: ShowState, started: QueueRequest, settings: Partial<Settings>): ShowState {
  const { currentRound } = state;
  if (started.round !== currentRound || isAnyoneWaiting(state, (other) => other === currentRound, settings)) {
    return state;
  }
  return { ...state, finalTurnBegun: true };
}

/** Singers on hold and songs that may not be played don't keep a round open. */
function isAnyoneWaiting(state: ShowState, isRound: (round: number) => boolean, settings: Partial<Settings>): boolean {
  return state.requests.some(
    (request) =>
      request.status === 'accepted' &&
      isRound(request.round ?? 0) &&
      turnObstacle(state, settings, EVERYBODY_IS_BACK, NO_MISSING_SONGS, request) === null,
  );
}
