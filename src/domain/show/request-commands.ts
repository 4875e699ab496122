/*
 * Takes a song request from its entry to the point where it is sung or given up: entering,
 * approving, rejecting, editing and taking back. The functions return a new state or throw a
 * CommandRefusal, so a refused command changes nothing. They share the checks for version, duet
 * and limit, and the first check that fails decides the code. Approval goes through acceptRequest,
 * which editRequest also uses to give a queued request a turn of its new singer.
 */
import type { LibraryVersion } from '../songs/library-version.ts';
import { acceptRequest } from './accept-request.ts';
import { allowedVersion } from './allowed-versions.ts';
import type { CommandOf } from './commands.ts';
import type { CommandContext } from './context.ts';
import { nonempty } from './field-checks.ts';
import { byId } from './keyed-lists.ts';
import { CommandRefusal } from './refusal.ts';
import { singerRequestLimit } from './request-limit.ts';
import { isQueued, isUpcoming } from './request-status.ts';
import { singerInShow } from './singer-availability.ts';
import { withRequest } from './staged-request.ts';
import type { QueueRequest, RequestStatus, ShowState } from './state.ts';

export function request(state: ShowState, command: CommandOf<'request'>, context: CommandContext): ShowState {
  const { requestId, singerId, versionId } = command;
  const coSingerId = command.coSingerId ?? null;
  // A null singer is allowed and means unassigned; a given id must belong to a singer in the show.
  if (!nonempty(requestId) || (singerId !== null && singerInShow(state, singerId) === undefined)) {
    throw new CommandRefusal('INVALID', 'Invalid request or singer');
  }
  if (byId.has(state.requests, requestId)) throw new CommandRefusal('DUPLICATE', 'Request already exists');
  const version = availableVersion(state, versionId, context);
  checkDuet(state, version, singerId, coSingerId);
  // Runs before the new request is in the state, so that it isn't counted against its own singer.
  checkLimit(state, singerId, context);
  // The duet check looked at the version that was asked for; only the id stored here may be that
  // of a local recording. Round and order stay null until approval.
  const added: QueueRequest = {
    id: requestId,
    singerId,
    ...(coSingerId !== null && { coSingerId }),
    versionId: preferLocalRecording(state, version, coSingerId, context),
    status: 'pending',
    round: null,
    order: null,
  };
  const waiting = { ...state, requests: byId.append(state.requests, [added]) };
  // acceptRequest gets the state that already contains the request. An unset autoApprove leaves it
  // pending.
  return context.settings.autoApprove === true ? acceptRequest(waiting, added) : waiting;
}

export function accept(state: ShowState, { requestId }: CommandOf<'accept'>, context: CommandContext): ShowState {
  const pending = requestWith(state, requestId, isPending);
  if (pending === undefined) throw new CommandRefusal('INVALID_STATE', 'Request is not pending');
  // Called only for its refusal: the song may have been removed or forbidden since it was
  // requested.
  availableVersion(state, pending.versionId, context);
  return acceptRequest(state, pending);
}

export function rejectRequest(state: ShowState, { requestId }: CommandOf<'rejectRequest'>): ShowState {
  const pending = requestWith(state, requestId, isPending);
  if (pending === undefined) throw new CommandRefusal('INVALID_STATE', 'Only a pending request can be rejected');
  return withRequest(state, { ...pending, status: 'rejected' });
}

export function withdrawRequest(
  state: ShowState,
  { requestId }: CommandOf<'withdrawRequest'>,
  { actor }: CommandContext,
): ShowState {
  // Comes before the status check, so an unknown id and another singer's request get the same
  // answer. A duet partner can't withdraw either, as only singerId is compared.
  if (byId.find(state.requests, requestId)?.singerId !== actor.id) {
    throw new CommandRefusal('FORBIDDEN', 'Request is not available');
  }
  const upcoming = requestWith(state, requestId, isUpcoming);
  if (upcoming === undefined) {
    throw new CommandRefusal('INVALID_STATE', 'Only a pending or queued request can be withdrawn');
  }
  return takeBack(state, upcoming, 'withdrawn');
}

export function removeRequest(state: ShowState, { requestId }: CommandOf<'removeRequest'>): ShowState {
  const upcoming = requestWith(state, requestId, isUpcoming);
  if (upcoming === undefined) {
    throw new CommandRefusal('INVALID_STATE', 'Only a pending or queued request can be removed');
  }
  return takeBack(state, upcoming, 'removed');
}

export function editRequest(state: ShowState, command: CommandOf<'editRequest'>, context: CommandContext): ShowState {
  const { singerId } = command;
  // An unknown id also gives undefined here and ends in the same refusal as a playing request.
  const current = requestWith(state, command.requestId, isUpcoming);
  if (current === undefined) throw new CommandRefusal('LOCKED', 'Stop the active performance before editing');
  if (singerId !== null && singerInShow(state, singerId) === undefined) {
    throw new CommandRefusal('INVALID', 'Choose a singer in this show or leave it unassigned');
  }
  const version = availableVersion(state, command.versionId, context);
  // A missing coSingerId keeps the partner, null removes the partner and an id names a new one.
  const keepsPartner = command.coSingerId === undefined;
  const coSingerId = (keepsPartner ? current.coSingerId : command.coSingerId) ?? null;
  // A kept partner gets a message of its own, because the host didn't name one in this command.
  if (!keepsPartner) checkDuet(state, version, singerId, coSingerId);
  else if (coSingerId !== null && (singerId === null || singerId === coSingerId || version.isDuet !== true)) {
    throw new CommandRefusal('INVALID', 'Remove or change the duet singer first');
  }
  const changesSinger = singerId !== current.singerId;
  // With the same singer the number of requests doesn't grow. Checking anyway would stop a singer
  // who is at the limit from changing the song.
  if (changesSinger) checkLimit(state, singerId, context);

  const versionId = preferLocalRecording(state, version, coSingerId, context);
  // This id is taken out and put back only if the version stays the same, so it can't end up on a
  // request for another song.
  const { catalogRequestVideoId, ...rest } = current;
  const edited: QueueRequest = {
    ...rest,
    singerId,
    versionId,
    ...(!keepsPartner && { coSingerId }),
    ...(catalogRequestVideoId !== undefined && versionId === current.versionId && { catalogRequestVideoId }),
  };
  // A pending request has no turn to renew, and an unchanged singer keeps the present one.
  if (!changesSinger || !isQueued(current.status)) return withRequest(state, edited);
  const accepted = acceptRequest(state, edited);
  const placed = byId.find(accepted.requests, edited.id) ?? edited;
  // acceptRequest supplies the new round and order, and the old status is put back over its
  // result. A staged request thus stays staged: a1, handed to b who already waits in round one,
  // becomes round 2, order 3.
  return withRequest(accepted, { ...placed, status: current.status });
}

function requestWith(
  state: ShowState,
  requestId: string,
  hasStatus: (status: RequestStatus) => boolean,
): QueueRequest | undefined {
  const found = byId.find(state.requests, requestId);
  return found !== undefined && hasStatus(found.status) ? found : undefined;
}

function isPending(status: RequestStatus): boolean {
  return status === 'pending';
}

/**
 * A version that doesn't exist gets the same refusal as a forbidden one. What is returned is
 * therefore a real version, and callers need no further check.
 */
function availableVersion(state: ShowState, versionId: string, { blacklist }: CommandContext): LibraryVersion {
  const version = byId.find(state.versions, versionId);
  if (!allowedVersion(state, version, blacklist)) {
    throw new CommandRefusal('NOT_AVAILABLE', 'Version is not available');
  }
  return version;
}

function checkDuet(
  state: ShowState,
  version: LibraryVersion,
  singerId: string | null,
  coSingerId: string | null,
): void {
  if (coSingerId === null) return;
  // The lead singer's presence isn't tested here, because both callers have done so before.
  const isPair = singerId !== null && singerId !== coSingerId && singerInShow(state, coSingerId) !== undefined;
  if (!isPair || version.isDuet !== true) {
    throw new CommandRefusal('INVALID', 'Choose another singer and mark this song as a duet');
  }
}

/**
 * A null message means that there is room for another request.
 */
function checkLimit(state: ShowState, singerId: string | null, { settings, nowMs }: CommandContext): void {
  const message = singerRequestLimit(state, singerId, settings.maxFutureRequestsPerSinger, nowMs);
  if (message !== null) throw new CommandRefusal('LIMIT', message);
}

/** An exact local recording takes the place of a streaming version when the show may play it. */
function preferLocalRecording(
  state: ShowState,
  version: LibraryVersion,
  coSingerId: string | null,
  { localRecordingFor, blacklist }: CommandContext,
): string {
  // A version without a source is itself local and needs no replacement.
  if (localRecordingFor === null || version.source === undefined) return version.id;
  const local = byId.find(state.versions, localRecordingFor(version, state) ?? '');
  // A local recording that wasn't found passes the first test, since its source is undefined too;
  // the last test is what rejects it. For a duet, the recording must be marked as one as well.
  const fits =
    local?.source === undefined &&
    (coSingerId === null || local?.isDuet === true) &&
    allowedVersion(state, local, blacklist);
  return fits ? local.id : version.id;
}

/**
 * The request is kept with its new status. If it was staged or promoted, that mark is cleared too,
 * or it would point to a request that no longer waits.
 */
function takeBack(state: ShowState, taken: QueueRequest, status: 'withdrawn' | 'removed'): ShowState {
  return {
    ...withRequest(state, { ...taken, status }),
    ...(state.stagedRequestId === taken.id && { stagedRequestId: null }),
    ...(state.promotedRequestId === taken.id && { promotedRequestId: null }),
  };
}
