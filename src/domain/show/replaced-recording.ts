import { allowedByPolicy } from './allowed-versions.ts';
import { byId } from './keyed-lists.ts';
import type { ShowState } from './state.ts';

/** A song got other content: its rating was for the old one. A policy may then no longer allow it. */
export function withReplacedRecording(state: ShowState, versionId: string): ShowState {
  const version = byId.find(state.versions, versionId);
  if (version === undefined) return state;
  const unrated = { ...version, rating: 'unrated' as const };
  const promoted = byId.find(state.requests, state.promotedRequestId ?? '');
  const losesPromotion = promoted?.versionId === versionId && !allowedByPolicy(state.policy, unrated);
  return {
    ...state,
    revision: state.revision + 1,
    versions: byId.replace(state.versions, [unrated]),
    ...(losesPromotion && { promotedRequestId: null }),
  };
}
