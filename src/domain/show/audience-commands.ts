/*
 * Checks whether applause or a photo may count, and hands back the state it was given. A refusal
 * is thrown, for applyCommand to turn into an outcome.
 */
import type { CommandOf } from './commands.ts';
import type { CommandContext } from './context.ts';
import { isText } from './field-checks.ts';
import { CommandRefusal } from './refusal.ts';
import { singerInShow } from './singer-availability.ts';
import type { ShowState } from './state.ts';

/** Applause and photos only leave their points in the show. */
export function applause(state: ShowState, { actor, settings }: CommandContext): ShowState {
  // Only an explicit false turns applause off; a missing setting leaves it on.
  if (settings.applauseEnabled === false) throw new CommandRefusal('DISABLED', 'Applause is turned off');
  // Other roles may applaud without being a singer of the show, whereas a photo needs one whatever
  // the role.
  if (actor.role === 'singer') checkInShow(state, actor.id);
  return state;
}

export function photo(state: ShowState, { photoHash }: CommandOf<'photo'>, { actor }: CommandContext): ShowState {
  checkInShow(state, actor.id);
  // Exactly 64 hexadecimal digits in lower case.
  if (!isText(photoHash) || !/^[\da-f]{64}$/.test(photoHash)) {
    throw new CommandRefusal('INVALID', 'Invalid photo identity');
  }
  return state;
}

function checkInShow(state: ShowState, singerId: string): void {
  if (singerInShow(state, singerId) === undefined) throw new CommandRefusal('FORBIDDEN', 'Singer is unavailable');
}
