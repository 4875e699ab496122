/*
 * Turns the commands that add, rename, remove and send away singers into new show states, or
 * throws a `CommandRefusal` and leaves the given state as it was. After the checks, a change to an
 * existing singer goes through `withSinger`, which swaps one record in the list. Holds and timed
 * absences share `sendAway`, which also puts back a staged song that names the singer. Removal
 * only archives the record, so that old requests still find their singer.
 */
import { isRecord } from '../../shared/record.ts';
import type { CommandOf } from './commands.ts';
import type { CommandContext } from './context.ts';
import { isBoolean, isOptional, isWholeNumber, nonempty } from './field-checks.ts';
import { byId } from './keyed-lists.ts';
import { CommandRefusal } from './refusal.ts';
import { isActive, performersOf } from './request-status.ts';
import { isHeld, LONGEST_ABSENCE_MS, singerInShow } from './singer-availability.ts';
import { isVisibleName } from './singer-name.ts';
import { releaseStaged } from './staged-request.ts';
import type { ShowState, Singer } from './state.ts';
import { SINGER_ON_HOLD } from './state.ts';

/**
 * Measured after trimming, in UTF-16 units, so one emoji can count as two or more.
 */
const MAX_NAME = 100;
const MINUTE_MS = 60_000;

export function addSinger(state: ShowState, { singer }: CommandOf<'addSinger'>, { nowMs }: CommandContext): ShowState {
  if (!isNewSinger(singer, nowMs)) throw new CommandRefusal('INVALID', 'Invalid singer');
  // Archived singers are still in the list, so a removed singer's id stays taken.
  if (byId.has(state.singers, singer.id)) throw new CommandRefusal('DUPLICATE', 'Singer already exists');
  return { ...state, singers: byId.append(state.singers, [{ ...singer }]) };
}

function isNewSinger(singer: unknown, nowMs: number): singer is Singer {
  if (!isRecord(singer) || !nonempty(singer.id) || !isVisibleName(singer.name) || singer.archived !== undefined)
    return false;
  const until = singer.unavailableUntilMs;
  // A new singer may arrive with a timed absence, even one already over, but not with a hold: only
  // `holdSinger` sets that value.
  return until === undefined || (isWholeNumber(until) && until < SINGER_ON_HOLD && until <= nowMs + LONGEST_ABSENCE_MS);
}

export function renameSinger(state: ShowState, { singerId, name }: CommandOf<'renameSinger'>): ShowState {
  const singer = singerInShow(state, singerId);
  if (singer === undefined || !isVisibleName(name) || name.trim().length > MAX_NAME) {
    throw new CommandRefusal('INVALID', 'Choose a singer in this show and enter a name of up to 100 characters');
  }
  return withSinger(state, { ...singer, name: name.trim() });
}

export function removeSinger(state: ShowState, { singerId }: CommandOf<'removeSinger'>): ShowState {
  // The absence is dropped before archiving, so the archived record carries no hold or return
  // time.
  const { unavailableUntilMs: _, ...singer } = requiredSinger(state, singerId);
  if (state.requests.some((request) => isActive(request.status) && performersOf(request).includes(singerId))) {
    throw new CommandRefusal('LOCKED', 'Remove or reassign this singer’s active and queued songs first');
  }
  return withSinger(state, { ...singer, archived: true });
}

export function holdSinger(state: ShowState, { singerId }: CommandOf<'holdSinger'>): ShowState {
  return sendAway(state, requiredSinger(state, singerId), SINGER_ON_HOLD);
}

export function setSingerAvailability(
  state: ShowState,
  command: CommandOf<'setSingerAvailability'>,
  { actor, nowMs }: CommandContext,
): ShowState {
  const { singerId, minutes } = command;
  const singer = requiredSinger(state, singerId);
  // Calculated before `minutes` is checked: a bad value gives a result that the condition below
  // refuses. With 5 minutes at `nowMs` 1_000, `absence` is 300_000 and `returnAt` 301_000.
  const absence = minutes * MINUTE_MS;
  const returnAt = nowMs + absence;
  if (
    !isWholeNumber(minutes) ||
    absence > LONGEST_ABSENCE_MS ||
    !isWholeNumber(nowMs) ||
    !isWholeNumber(returnAt) ||
    returnAt >= SINGER_ON_HOLD ||
    !isOptional(command.releaseStaged, isBoolean)
  ) {
    throw new CommandRefusal('INVALID', 'Choose a whole number of minutes from 0 to 60');
  }
  const byHost = actor.role === 'host';
  // A hold ends only when the host sends 0 minutes. Singers can't end it themselves, nor can a
  // timed absence replace it.
  if (isHeld(state, singerId) && !(byHost && minutes === 0)) {
    throw new CommandRefusal(
      'LOCKED',
      byHost ? 'Return the singer before setting a timed absence.' : 'Ask the host to return you to the rotation.',
    );
  }
  // Returning comes before the check for a running performance, so a performing singer can always
  // do it.
  if (minutes === 0) return withSinger(state, { ...singer, unavailableUntilMs: 0 });
  if (!byHost && isPerforming(state, singerId)) {
    throw new CommandRefusal('LOCKED', 'Ask the host while your performance is active');
  }
  return sendAway(state, singer, returnAt);
}

function requiredSinger(state: ShowState, singerId: string): Singer {
  const singer = singerInShow(state, singerId);
  if (singer === undefined) throw new CommandRefusal('INVALID', 'Singer is not in this show');
  return singer;
}

function isPerforming(state: ShowState, singerId: string): boolean {
  return namesSinger(state, state.playback?.requestId ?? null, singerId);
}

function namesSinger(state: ShowState, requestId: string | null, singerId: string): boolean {
  const request = requestId === null ? undefined : byId.find(state.requests, requestId);
  return request !== undefined && performersOf(request).includes(singerId);
}

/** The singer's staged song makes way for the next one. */
function sendAway(state: ShowState, singer: Singer, unavailableUntilMs: number): ShowState {
  // Both changes end up in one state. The staged request can be looked up in the old state because
  // `withSinger` changes only the singers.
  const away = withSinger(state, { ...singer, unavailableUntilMs });
  return namesSinger(state, state.stagedRequestId, singer.id) ? releaseStaged(away) : away;
}

function withSinger(state: ShowState, singer: Singer): ShowState {
  return { ...state, singers: byId.replace(state.singers, [singer]) };
}
