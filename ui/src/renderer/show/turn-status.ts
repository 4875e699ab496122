import type { Settings } from '../../../../src/domain/settings/settings.ts';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import { performersOf } from '../../../../src/domain/show/request-status.ts';
import { isHeld, timedSingerReturnAt } from '../../../../src/domain/show/singer-availability.ts';
import type { QueueRequest, ShowState } from '../../../../src/domain/show/state.ts';
import { isSongAllowed } from './queue.ts';

const MINUTE_MS = 60_000;

export interface TurnStatus {
  readonly text: string;
  /** It says who comes next. */
  readonly isNext: boolean;
}

/** When this request is sung, or why it isn't. */
export function turnStatus(show: ShowState, settings: Settings, now: number, request: QueueRequest): TurnStatus {
  const plain = (text: string): TurnStatus => ({ text, isNext: false });
  const performers = performersOf(request);
  const isAllowed = isSongAllowed({ show, settings }, request.versionId);

  if (performers.some((singerId) => isHeld(show, singerId))) return plain('Singer on hold');
  if (request.status === 'staged') {
    return isAllowed ? { text: 'Next in queue', isNext: true } : plain('Next · unavailable under current policy');
  }
  const minutes = minutesAway(
    Math.max(0, ...performers.map((id) => timedSingerReturnAt(byId.find(show.singers, id)?.unavailableUntilMs))),
    now,
  );
  if (minutes > 0) return plain(`Unavailable · back in ${minutes} min`);
  if (!isAllowed) return plain('Unavailable under current policy');
  if (show.promotedRequestId === request.id) return { text: 'Promoted · next', isNext: true };
  return plain(settings.rotationMode === 'singer' ? `Round ${request.round}` : 'In request order');
}

/** Until the singer is back, a begun minute counted whole. */
export function minutesAway(returnAt: number, now: number): number {
  return Math.ceil(Math.max(0, returnAt - now) / MINUTE_MS);
}
