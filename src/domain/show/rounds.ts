import { NO_MISSING_SONGS, turnObstacle } from './coming-up.ts';
import type { CommandContext } from './context.ts';
import type { QueueRequest, ShowState } from './state.ts';

const EVERYBODY_IS_BACK = Number.POSITIVE_INFINITY;

/** A start of a later round begins that round, unless someone still waits for a turn in an earlier one. */
export function advanceRound(state: ShowState, started: QueueRequest, context: CommandContext): ShowState {
  const round = started.round ?? 0;
  if (round <= state.currentRound || isAnyoneWaiting(state, (other) => other < round, context)) return state;
  return { ...state, currentRound: round, finalTurnBegun: false };
}

/** Once no singer waits in the current round, new requests go to the next one. */
export function beginFinalTurn(state: ShowState, started: QueueRequest, context: CommandContext): ShowState {
  const { currentRound } = state;
  if (started.round !== currentRound || isAnyoneWaiting(state, (other) => other === currentRound, context)) {
    return state;
  }
  return { ...state, finalTurnBegun: true };
}

/**
 * Singers on hold, songs that may not be played and those that only the host can bring back don't keep a round open. Their
 * turns stay in it, and come first once they can be sung.
 */
function isAnyoneWaiting(
  state: ShowState,
  isRound: (round: number) => boolean,
  { settings, isLost }: CommandContext,
): boolean {
  return state.requests.some(
    (request) =>
      request.status === 'accepted' &&
      isRound(request.round ?? 0) &&
      !isLost?.(request.versionId) &&
      turnObstacle(state, settings, EVERYBODY_IS_BACK, NO_MISSING_SONGS, request) === null,
  );
}
