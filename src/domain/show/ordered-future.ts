/*
 * Sorts the queued requests into singing order and remembers the result. Each request gets a row
 * of numbers, compared from left to right, so an earlier number outweighs all later ones. Time
 * matters only through singers' returns, so an order is reused until the next return as long as
 * the other inputs are the same objects. This relies on lists being replaced, not changed in
 * place.
 */
import type { RotationMode } from '../settings/vocabularies.ts';
import { holdsTurn, isQueued } from './request-status.ts';
import { returnAtMs } from './singer-availability.ts';
import type { QueueRequest, ShowState } from './state.ts';
import { SINGER_ON_HOLD } from './state.ts';

/**
 * Lower keys come first; all candidates have the same number of them.
 */
interface Candidate {
  readonly request: QueueRequest;
  readonly keys: readonly number[];
}

interface RememberedOrder {
  /** Everything but the time that decides. */
  readonly inputs: readonly unknown[];
  /** The order is the same from the last return of a singer to the next one. */
  readonly from: number;
  /**
   * The span includes `from` but not `until`: at `until` a singer is back and the order has to be
   * found anew.
   */
  readonly until: number;
  readonly order: readonly QueueRequest[];
}

/**
 * Holds one order for each list of requests. Asking with another mode or other singers overwrites
 * it, and it goes when the list is no longer used.
 */
const remembered = new WeakMap<readonly QueueRequest[], RememberedOrder>();

/** The queued requests in the order in which they will be sung. Everybody asks for it after each change of the show. */
export function orderedFuture(state: ShowState, mode: RotationMode, nowMs = 0): readonly QueueRequest[] {
  const { requests, singers, manualQueueOrder, stagedRequestId, promotedRequestId } = state;
  const inputs = [singers, manualQueueOrder, stagedRequestId, promotedRequestId, mode];
  const known = remembered.get(requests);
  const isKnown = known?.inputs.every((input, place) => input === inputs[place]);
  if (known && isKnown && known.from <= nowMs && nowMs < known.until) return known.order;
  const found = findOrder(state, mode, nowMs);
  remembered.set(requests, { ...found, inputs });
  return found.order;
}

function findOrder(state: ShowState, mode: RotationMode, nowMs: number): Omit<RememberedOrder, 'inputs'> {
  const firstOrders = firstOrderOfSingers(state.requests);
  const places = new Map((state.manualQueueOrder ?? []).map((id, index) => [id, index]));
  let from = Number.NEGATIVE_INFINITY;
  let until = Number.POSITIVE_INFINITY;

  const isFifo = mode === 'fifo';
  const candidates: Candidate[] = [];
  state.requests.forEach((request, index) => {
    if (!isQueued(request.status)) return;
    // A duet waits for whichever of its two singers returns later.
    const returnAt = Math.max(returnAtMs(state, request.singerId), returnAtMs(state, request.coSingerId ?? null));
    const isAway = returnAt > nowMs || returnAt === SINGER_ON_HOLD;
    // With returns at 5000 and 9000 and the time at 6000, the order holds from 5000 until just
    // before 9000.
    if (returnAt > nowMs) until = Math.min(until, returnAt);
    else from = Math.max(from, returnAt);
    const order = request.order ?? 0;
    // Singers keep their first place in later rounds: if ann entered with order 1 and bob with 2,
    // ann's order 4 goes before bob's order 3 in the same round.
    const position = request.singerId === null ? order : (firstOrders.get(request.singerId) ?? order);
    // The staged request leads. Absence comes before promotion, so a promoted song still waits for
    // its singer, and those away follow by time of return. Requests missing from the manual order
    // share the place after it: with two listed at 0 and 1, the others get 2.
    const keys = [
      request.id === state.stagedRequestId ? 0 : 1,
      isAway ? returnAt : 0,
      request.id === state.promotedRequestId ? 0 : 1,
      places.get(request.id) ?? places.size,
      isFifo ? index : (request.round ?? 0),
      isFifo ? 0 : position,
      isFifo ? 0 : order,
    ];
    candidates.push({ request, keys });
  });
  return { from, until, order: candidates.sort(byKeys).map((candidate) => candidate.request) };
}

function byKeys(left: Candidate, right: Candidate): number {
  for (let index = 0; index < left.keys.length; index += 1) {
    const difference = (left.keys[index] ?? 0) - (right.keys[index] ?? 0);
    if (difference !== 0) return difference;
  }
  // The sort is stable, so requests with equal keys stay in the order of the list.
  return 0;
}

/** Where each singer first entered the rotation. */
function firstOrderOfSingers(requests: readonly QueueRequest[]): ReadonlyMap<string, number> {
  const orders = new Map<string, number>();
  for (const { singerId, order, status } of requests) {
    // Requests without a singer, without an order or with a status that holds no turn don't count
    // for the place.
    if (singerId === null || order === null || !holdsTurn(status)) continue;
    const known = orders.get(singerId);
    if (known === undefined || order < known) orders.set(singerId, order);
  }
  return orders;
}
