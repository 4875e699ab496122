/*
 * Decides whether an unknown value is a show that keeps every rule, going from the single fields
 * to the links between records. Singers and versions are checked first and indexed by id; requests
 * are then checked against those indexes, and the manual order, promotion, staging and playback
 * against the requests. The order matters, as each step relies on the types that the earlier ones
 * have proved. A failed check gives false, with no reason.
 */
import { isRecord } from '../../shared/record.ts';
import type { LibraryVersion } from '../songs/library-version.ts';
import { isYouTubeId } from '../songs/streaming-source.ts';
import { allowedByPolicy } from './allowed-versions.ts';
import { isBoolean, isDistinct, isListOf, isOptional, isWholeNumber, nonempty } from './field-checks.ts';
import { validPoints } from './points/valid-points.ts';
import { isActive, isQueued, isRequestStatus } from './request-status.ts';
import type { QueueRequest, RequestStatus, ShowPolicy, ShowState, Singer } from './state.ts';
import { validPolicy } from './valid-policy.ts';
import { validVersion } from './valid-version.ts';

/**
 * True for a stored show that keeps every rule. The entries of its receipts are not looked into: their readers are
 * ready for anything.
 */
export function validState(value: unknown, allowUnassigned: boolean): value is ShowState {
  if (!isRecord(value) || !hasValidFields(value)) return false;
  const { showId, singers, versions, requests, policy, points } = value;
  if (!nonempty(showId) || !validPolicy(policy)) return false;
  if (!isListOf(singers, validSinger) || !isListOf(versions, validVersion)) return false;

  // A map keeps one entry per id, so two singers with the same id give a size of 1 for a length of
  // 2, and the show is refused below.
  const singersById = new Map(singers.map((singer) => [singer.id, singer]));
  const versionsById = new Map(versions.map((version) => [version.id, version]));
  if (singersById.size !== singers.length || versionsById.size !== versions.length) return false;
  // The ids include archived singers, so points may belong to someone who was removed.
  if (points !== undefined && !validPoints(points, showId, new Set(singersById.keys()))) return false;

  // Wraps `validRequest` with the indexes and the rule on unassigned requests, so that it fits as
  // a check for one list entry.
  const isRequest = (request: unknown): request is QueueRequest =>
    validRequest(request, singersById, versionsById) && (allowUnassigned || request.singerId !== null);
  if (!isListOf(requests, isRequest)) return false;

  const requestsById = new Map(requests.map((request) => [request.id, request]));
  return (
    requestsById.size === requests.length &&
    validManualOrder(value.manualQueueOrder, requestsById) &&
    validPromotion(value.promotedRequestId, requestsById, versionsById, policy) &&
    isOnlyOneWithStatus('staged', value.stagedRequestId, requests) &&
    validPlayback(value.playback, value.usedGenerationIds, requests)
  );
}

/**
 * Covers the fields that need no other record. Whether the ids here lead to anything is checked
 * later in `validState`.
 */
function hasValidFields(value: Readonly<Record<string, unknown>>): boolean {
  return (
    nonempty(value.hostEpoch) &&
    isWholeNumber(value.revision) &&
    isListOf(value.usedGenerationIds, nonempty) &&
    Array.isArray(value.receipts) &&
    isWholeNumber(value.currentRound) &&
    value.currentRound >= 1 &&
    isWholeNumber(value.nextOrder) &&
    value.nextOrder >= 1 &&
    isBoolean(value.finalTurnBegun) &&
    (value.stagedRequestId === null || nonempty(value.stagedRequestId)) &&
    (value.promotedRequestId === null || isOptional(value.promotedRequestId, nonempty)) &&
    isOptional(value.nextStartAtMs, isWholeNumber)
  );
}

function validSinger(value: unknown): value is Singer {
  return (
    isRecord(value) &&
    nonempty(value.id) &&
    nonempty(value.name) &&
    isOptional(value.archived, isBoolean) &&
    isOptional(value.unavailableUntilMs, isWholeNumber)
  );
}

function validRequest(
  value: unknown,
  singers: ReadonlyMap<unknown, Singer>,
  versions: ReadonlyMap<unknown, LibraryVersion>,
): value is QueueRequest {
  if (!isRecord(value)) return false;
  const { singerId, coSingerId, status, catalogRequestVideoId } = value;
  // An absent co-singer counts as null and drops out. An absent `singerId` stays in as undefined,
  // finds no singer and fails.
  const performers = [singerId, coSingerId ?? null].filter((id) => id !== null);
  // A co-singer alone is refused: `singerId` null with "bo" leaves one performer where there must
  // be none. Archived singers are allowed only in requests that are no longer active, which is why
  // `removeSinger` refuses while active ones remain.
  return (
    nonempty(value.id) &&
    versions.has(value.versionId) &&
    performers.every((id) => singers.has(id)) &&
    isDistinct(performers) &&
    (singerId !== null || performers.length === 0) &&
    isOptional(catalogRequestVideoId, isYouTubeId) &&
    isRequestStatus(status) &&
    (value.round === null || isWholeNumber(value.round)) &&
    (value.order === null || isWholeNumber(value.order)) &&
    !(isActive(status) && performers.some((id) => singers.get(id)?.archived === true))
  );
}

function validManualOrder(value: unknown, requests: ReadonlyMap<string, QueueRequest>): boolean {
  if (value === undefined) return true;
  // An empty order passes. An unknown id gives undefined, which `isQueuedOrPlaying` refuses.
  return isListOf(value, nonempty) && isDistinct(value) && value.every((id) => isQueuedOrPlaying(requests.get(id)));
}

function validPromotion(
  id: unknown,
  requests: ReadonlyMap<unknown, QueueRequest>,
  versions: ReadonlyMap<string, LibraryVersion>,
  policy: ShowPolicy,
): boolean {
  if (id === undefined || id === null) return true;
  const request = requests.get(id);
  // Without a request there is no version either, so an unknown id ends as false below.
  const version = request && versions.get(request.versionId);
  return isQueuedOrPlaying(request) && version !== undefined && allowedByPolicy(policy, version);
}

function validPlayback(value: unknown, generations: unknown, requests: readonly QueueRequest[]): boolean {
  // Nothing plays, so no request may be left with the status "playing".
  if (value === null) return isOnlyOneWithStatus('playing', null, requests);
  // A paused playback needs a request with the status "playing" too, since requests have no paused
  // status.
  return (
    isRecord(value) &&
    nonempty(value.generationId) &&
    Array.isArray(generations) &&
    generations.includes(value.generationId) &&
    (value.status === 'playing' || value.status === 'paused') &&
    nonempty(value.requestId) &&
    isOnlyOneWithStatus('playing', value.requestId, requests)
  );
}

function isQueuedOrPlaying(request: QueueRequest | undefined): boolean {
  return request !== undefined && (isQueued(request.status) || request.status === 'playing');
}

/** Null: there must be none. */
function isOnlyOneWithStatus(status: RequestStatus, id: unknown, requests: readonly QueueRequest[]): boolean {
  const found = requests.filter((request) => request.status === status);
  // Both directions count: the named request must have the status, and no other may have it. Two
  // staged requests fail even if one is the named one.
  return id === null ? found.length === 0 : found.length === 1 && found[0]?.id === id;
}
