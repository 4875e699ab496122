import { byId } from './keyed-lists.ts';
import { performersOf } from './request-status.ts';
import type { QueueRequest, ShowState, Singer } from './state.ts';
import { SINGER_ON_HOLD } from './state.ts';

/** For all who aren't on hold. */
export const LONGEST_ABSENCE_MS = 60 * 60_000;

/** A singer who was removed is no longer in the show. */
export function singerInShow(state: ShowState, singerId: string): Singer | undefined {
  const singer = byId.find(state.singers, singerId);
  return singer?.archived === true ? undefined : singer;
}

/** No singer, and a singer that the show doesn't know, are available. */
export function singerAvailable(state: ShowState, singerId: string | null, nowMs: number): boolean {
  const returnAt = returnAtMs(state, singerId);
  return returnAt !== SINGER_ON_HOLD && returnAt <= nowMs;
}

export function requestAvailable(state: ShowState, request: QueueRequest, nowMs: number): boolean {
  return performersOf(request).every((singerId) => singerAvailable(state, singerId, nowMs));
}

export function isHeld(state: ShowState, singerId: string): boolean {
  return returnAtMs(state, singerId) === SINGER_ON_HOLD;
}

/** 0 for a singer who is here. */
export function returnAtMs(state: ShowState, singerId: string | null): number {
  return (singerId === null ? undefined : byId.find(state.singers, singerId))?.unavailableUntilMs ?? 0;
}

/** When a timed absence ends; 0 for a singer on hold, whom only the host returns. */
export function timedSingerReturnAt(unavailableUntilMs: number | undefined): number {
  return unavailableUntilMs === undefined || unavailableUntilMs === SINGER_ON_HOLD ? 0 : unavailableUntilMs;
}

/** The next moment at which a singer becomes available by time alone. */
export function nextSingerReturnAt(singers: readonly Singer[], nowMs: number): number | null {
  const returns = singers.map((singer) => timedSingerReturnAt(singer.unavailableUntilMs)).filter((at) => at > nowMs);
  return returns.length === 0 ? null : returns.reduce((earliest, at) => Math.min(earliest, at));
}
