/*
 * Decides whether a singer may add one more upcoming request, answering with the text of the
 * refusal or with null when nothing stands in the way. Absence is looked at first and the
 * configured limit second. Both count with the same filter, so pending, accepted and staged
 * requests weigh alike, and one that is playing no longer counts.
 */
import { isUpcoming } from './request-status.ts';
import { isHeld, singerAvailable } from './singer-availability.ts';
import type { QueueRequest, ShowState } from './state.ts';

const DEFAULT_LIMIT = 3;

/** Why a singer may not have another upcoming request, or null. */
export function singerRequestLimit(
  state: ShowState,
  singerId: string | null,
  configured: number | undefined,
  nowMs: number,
): string | null {
  if (singerId === null) return null;
  if (!singerAvailable(state, singerId, nowMs) && upcomingRequests(state.requests, singerId) > 0) {
    return isHeld(state, singerId)
      ? 'A held singer may have at most one upcoming request. The host can return the singer, or an existing request can be removed.'
      : 'An unavailable singer may have at most one upcoming request. Existing requests are retained; return or remove requests before adding another.';
  }
  return futureRequestLimitMessage(state.requests, singerId, configured);
}

/** A limit of 0 is none. */
export function futureRequestLimitMessage(
  requests: readonly QueueRequest[],
  singerId: string | null,
  configured: number | undefined,
): string | null {
  const limit = configured ?? DEFAULT_LIMIT;
  // With the default of 3, a singer with two upcoming requests gets null and one with three gets
  // the message. A configured 0 is kept by `??` and switches the count off.
  if (singerId === null || limit === 0 || upcomingRequests(requests, singerId) < limit) return null;
  const noun = limit === 1 ? 'request' : 'requests';
  return `This singer already has ${limit} upcoming ${noun}. Please wait for a turn or remove a request.`;
}

function upcomingRequests(requests: readonly QueueRequest[], singerId: string): number {
  return requests.filter((request) => request.singerId === singerId && isUpcoming(request.status)).length;
}
