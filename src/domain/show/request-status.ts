import { type QueueRequest, REQUEST_STATUSES, type RequestStatus } from './state.ts';

export function isRequestStatus(value: unknown): value is RequestStatus {
  return REQUEST_STATUSES.some((status) => status === value);
}

/** In the queue, with a place in its order. */
export function isQueued(status: RequestStatus): boolean {
  return status === 'accepted' || status === 'staged';
}

/** Still to be sung, approved or not. */
export function isUpcoming(status: RequestStatus): boolean {
  return isQueued(status) || status === 'pending';
}

export function isActive(status: RequestStatus): boolean {
  return isUpcoming(status) || status === 'playing';
}

/** A request that was taken back or refused leaves its place in the rotation to its singer's next one. */
export function holdsTurn(status: RequestStatus): boolean {
  return status !== 'removed' && status !== 'withdrawn' && status !== 'rejected';
}

export function performersOf(request: QueueRequest): readonly string[] {
  return [request.singerId, request.coSingerId ?? null].filter((singerId) => singerId !== null);
}
