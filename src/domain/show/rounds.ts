import type { SongBlacklistMatcher } from '../songs/blacklist-matcher.ts';
import { allowedVersion } from './allowed-versions.ts';
import { byId } from './keyed-lists.ts';
import { performersOf } from './request-status.ts';
import { isHeld } from './singer-availability.ts';
import type { QueueRequest, ShowState } from './state.ts';

/** A start of a later round begins that round, unless someone still waits for a turn in an earlier one. */
export function advanceRound(state: ShowState, started: QueueRequest, blacklist: SongBlacklistMatcher): ShowState {
  const round = started.round ?? 0;
  if (round <= state.currentRound || isAnyoneWaiting(state, (other) => other < round, blacklist)) return state;
  return { ...state, currentRound: round, finalTurnBegun: false };
}

/** Once nobody waits in the current round, new requests go to the next one. */
export function beginFinalTurn(state: ShowState, started: QueueRequest, blacklist: SongBlacklistMatcher): ShowState {
  const { currentRound } = state;
  if (started.round !== currentRound || isAnyoneWaiting(state, (other) => other === currentRound, blacklist)) {
    return state;
  }
  return { ...state, finalTurnBegun: true };
}

/** Singers on hold and songs that may not be played don't keep a round open. */
function isAnyoneWaiting(
  state: ShowState,
  isRound: (round: number) => boolean,
  blacklist: SongBlacklistMatcher,
): boolean {
  return state.requests.some(
    (request) =>
      request.status === 'accepted' &&
      isRound(request.round ?? 0) &&
      !performersOf(request).some((singerId) => isHeld(state, singerId)) &&
      allowedVersion(state, byId.find(state.versions, request.versionId), blacklist),
  );
}
