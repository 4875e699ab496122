/*
 * Carries out the host's changes to the order of waiting songs and to which one is next. The
 * visible order is computed by orderedFuture; these functions change what it works from:
 * manualQueueOrder, promotedRequestId and the staged request. They return a new state or throw a
 * CommandRefusal. Staging needs a free next place, releasing an occupied one.
 */
import { allowedVersion } from './allowed-versions.ts';
import { NO_MISSING_SONGS, turnObstacle } from './coming-up.ts';
import type { CommandOf } from './commands.ts';
import type { CommandContext } from './context.ts';
import { byId } from './keyed-lists.ts';
import { orderedFuture } from './ordered-future.ts';
import { CommandRefusal } from './refusal.ts';
import { isQueued } from './request-status.ts';
import { releaseStaged, stagedRequest, withRequest } from './staged-request.ts';
import type { QueueRequest, ShowState } from './state.ts';

export function promoteRequest(
  state: ShowState,
  { requestId }: CommandOf<'promoteRequest'>,
  { blacklist }: CommandContext,
): ShowState {
  const request = byId.find(state.requests, requestId);
  if (request?.status !== 'accepted') {
    throw new CommandRefusal('INVALID_STATE', 'Only an accepted waiting request can be promoted');
  }
  if (!allowedVersion(state, byId.find(state.versions, request.versionId), blacklist)) {
    throw new CommandRefusal('NOT_AVAILABLE', 'Version is not available');
  }
  // The staged song gives up its place first, as the promoted one is to come before it.
  return { ...releaseStaged(state), promotedRequestId: requestId };
}

export function moveRequest(state: ShowState, command: CommandOf<'moveRequest'>, context: CommandContext): ShowState {
  const { requestId, beforeRequestId } = command;
  if (!isInQueue(state, requestId) || (beforeRequestId !== null && !isInQueue(state, beforeRequestId))) {
    throw new CommandRefusal('INVALID_STATE', 'Only queued requests may be reordered');
  }
  // Must be refused: the moved id is filtered out below, so indexOf would give -1 and splice would
  // insert before the last entry.
  if (beforeRequestId === requestId) throw new CommandRefusal('INVALID', 'Choose a different position');
  // The whole current queue, not just the moved request, becomes the manual order.
  const order = queue(state, context)
    .map((request) => request.id)
    .filter((id) => id !== requestId);
  // With a1 b1 c1 and c1 moved before a1, the filtered list is a1 b1, the index 0 and the result
  // c1 a1 b1. A null target appends.
  order.splice(beforeRequestId === null ? order.length : order.indexOf(beforeRequestId), 0, requestId);
  // A staged song stays staged only if it is still first afterwards. The playing request is put in
  // front of the list, so that it has a place there if it is stopped and waits again.
  return {
    ...(state.stagedRequestId === order[0] ? state : releaseStaged(state)),
    manualQueueOrder: state.playback === null ? order : [state.playback.requestId, ...order],
    promotedRequestId: null,
  };
}

export function resetQueueOrder(state: ShowState): ShowState {
  return { ...releaseStaged(state), manualQueueOrder: [], promotedRequestId: null };
}

export function stage(state: ShowState, { requestId }: CommandOf<'stage'>, context: CommandContext): ShowState {
  if (state.stagedRequestId !== null) throw new CommandRefusal('LOCKED', 'A song is already next in the queue');
  // Takes the first request in queue order that is accepted and whose turn nothing hinders. A
  // given requestId narrows the search to that one, but doesn't lift the other conditions.
  const next = queue(state, context).find(
    (request) =>
      request.status === 'accepted' &&
      (requestId === undefined || request.id === requestId) &&
      turnObstacle(state, context.settings, context.nowMs, NO_MISSING_SONGS, request) === null,
  );
  if (next === undefined) throw new CommandRefusal('NOT_AVAILABLE', 'No eligible accepted request');
  // Status and stagedRequestId change together: the search above goes by the status, the lock at
  // the top by the id.
  return { ...withRequest(state, { ...next, status: 'staged' }), stagedRequestId: next.id };
}

export function release(state: ShowState): ShowState {
  if (stagedRequest(state) === undefined) throw new CommandRefusal('INVALID_STATE', 'No queued next song');
  return releaseStaged(state);
}

function queue(state: ShowState, { settings, nowMs }: CommandContext): readonly QueueRequest[] {
  return orderedFuture(state, settings.rotationMode ?? 'singer', nowMs);
}

/**
 * An unknown id counts as not queued, so moveRequest refuses it with the same message.
 */
function isInQueue(state: ShowState, requestId: string): boolean {
  const request = byId.find(state.requests, requestId);
  return request !== undefined && isQueued(request.status);
}
