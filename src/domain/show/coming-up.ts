import type { Settings } from '../settings/settings.ts';
import { blacklistOf, isVersionAllowed } from './allowed-versions.ts';
import { orderedFuture } from './ordered-future.ts';
import { performersOf } from './request-status.ts';
import { isHeld, requestAvailable } from './singer-availability.ts';
import { stagedRequest } from './staged-request.ts';
import type { QueueRequest, ShowState } from './state.ts';

/** Why a turn is passed over: a singer is on hold or away, or the song may not be played, or is neither here nor coming. */
export type TurnObstacle = 'held' | 'away' | 'blocked' | 'missing';

/** For callers that don't care for files, or look at them themselves. */
export const NO_MISSING_SONGS: ReadonlySet<string> = new Set();

/**
 * The one rule of who can sing now: null when the turn comes up. A song that is still being prepared has no obstacle.
 */
export function turnObstacle(
  state: ShowState,
  settings: Partial<Settings>,
  nowMs: number,
  missingSongs: ReadonlySet<string>,
  request: QueueRequest,
): TurnObstacle | null {
  if (performersOf(request).some((singerId) => isHeld(state, singerId))) return 'held';
  if (!requestAvailable(state, request, nowMs)) return 'away';
  if (!isVersionAllowed(state, request.versionId, settings)) return 'blocked';
  return missingSongs.has(request.versionId) ? 'missing' : null;
}

/**
 * Whose turn everybody names as the next. During a song a request stays staged also without its file, and gives way only
 * when the song is over.
 */
export function nextTurn(
  state: ShowState,
  settings: Settings,
  nowMs: number,
  missingSongs: ReadonlySet<string>,
): QueueRequest | undefined {
  const staged = stagedRequest(state);
  const isPassedOver = staged && missingSongs.has(staged.versionId);
  return isPassedOver ? firstFreeTurn(state, settings, nowMs, missingSongs) : staged;
}

/** Whose turn the host reads as the next while nobody is staged. */
export function firstFreeTurn(
  state: ShowState,
  settings: Settings,
  nowMs: number,
  missingSongs: ReadonlySet<string>,
): QueueRequest | undefined {
  return orderedFuture(state, settings.rotationMode, nowMs).find(
    (request) => turnObstacle(state, settings, nowMs, missingSongs, request) === null,
  );
}

interface RememberedQueue {
  /** Everything that decides beside the order. */
  readonly inputs: readonly unknown[];
  readonly queue: readonly QueueRequest[];
}

/** By the order, which is another one as soon as a singer of the queue comes back. */
const remembered = new WeakMap<readonly QueueRequest[], RememberedQueue>();

/**
 * The queue for everybody who doesn't read why a turn is passed over: it begins with who is next, also while nobody is
 * staged because no song is ready. Every phone asks for it: it is worked out once for each state of the show.
 */
export function queueFromNext(
  state: ShowState,
  settings: Settings,
  nowMs: number,
  missingSongs: ReadonlySet<string>,
): readonly QueueRequest[] {
  const order = orderedFuture(state, settings.rotationMode, nowMs);
  const inputs = [state.versions, state.policy, blacklistOf(settings), missingSongs];
  const known = remembered.get(order);
  if (known?.inputs.every((input, place) => input === inputs[place])) return known.queue;
  const next = nextTurn(state, settings, nowMs, missingSongs) ?? firstFreeTurn(state, settings, nowMs, missingSongs);
  const queue = next && next !== order[0] ? [next, ...order.filter((request) => request !== next)] : order;
  remembered.set(order, { inputs, queue });
  return queue;
}

/** The next turns that somebody is named for. */
export function comingUp(
  state: ShowState,
  settings: Settings,
  nowMs: number,
  missingSongs: ReadonlySet<string>,
  most: number,
): readonly QueueRequest[] {
  const turns: QueueRequest[] = [];
  for (const request of orderedFuture(state, settings.rotationMode, nowMs)) {
    if (turns.length === most) break;
    if (request.singerId === null) continue;
    if (turnObstacle(state, settings, nowMs, missingSongs, request) === null) turns.push(request);
  }
  return turns;
}
