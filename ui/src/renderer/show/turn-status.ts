import type { Settings } from '../../../../src/domain/settings/settings.ts';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import { performersOf } from '../../../../src/domain/show/request-status.ts';
import { timedSingerReturnAt } from '../../../../src/domain/show/singer-availability.ts';
import type { ShowState } from '../../../../src/domain/show/state.ts';
import type { WaitingTurn } from './waiting-turns.ts';

const MINUTE_MS = 60_000;

/** When this turn is sung, or why it isn't. */
export function turnStatus(
  show: ShowState,
  { rotationMode }: Pick<Settings, 'rotationMode'>,
  now: number,
  { request, obstacle, isNext, preparation }: Pick<WaitingTurn, 'request' | 'obstacle' | 'isNext' | 'preparation'>,
): string {
  if (obstacle === 'held') return 'Singer on hold';
  if (obstacle === 'away') {
    const returns = performersOf(request).map((id) =>
      timedSingerReturnAt(byId.find(show.singers, id)?.unavailableUntilMs),
    );
    return `Unavailable · back in ${minutesAway(Math.max(...returns), now)} min`;
  }
  if (obstacle === 'blocked') {
    return request.status === 'staged' ? 'Next · unavailable under current policy' : 'Unavailable under current policy';
  }
  if (obstacle === 'missing') {
    if (!preparation) return 'File missing';
    // A song of an account may be here already, and wait for its line or its account.
    const provider = byId.find(show.versions, request.versionId)?.source?.provider;
    return provider === 'youtube' && !preparation.isHere ? 'Not downloaded' : 'Can’t start yet';
  }
  if (request.status !== 'staged' && show.promotedRequestId === request.id) return 'Promoted · next';
  if (isNext) return 'Next in queue';
  return rotationMode === 'singer' ? `Round ${request.round}` : 'In request order';
}

/** Until the singer is back, a begun minute counted whole. */
export function minutesAway(returnAt: number, now: number): number {
  return Math.ceil(Math.max(0, returnAt - now) / MINUTE_MS);
}
