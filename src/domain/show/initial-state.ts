/*
 * Builds the state of a show before its first command: empty lists, nothing staged or playing,
 * round and next order at 1. Calls share no arrays.
 */
import type { ShowState } from './state.ts';

export function createInitialState(showId: string, hostEpoch: string): ShowState {
  return {
    showId,
    hostEpoch,
    revision: 0,
    singers: [],
    versions: [],
    requests: [],
    policy: { ageRestricted: false, includeVersionIds: null, excludeVersionIds: [] },
    currentRound: 1,
    finalTurnBegun: false,
    nextOrder: 1,
    stagedRequestId: null,
    playback: null,
    usedGenerationIds: [],
    promotedRequestId: null,
    manualQueueOrder: [],
    receipts: [],
  };
}
