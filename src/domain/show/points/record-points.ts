import { Refusal } from '../../../shared/refusal.ts';
import type { Settings } from '../../settings/settings.ts';
import type { SongHistoryLookup } from '../commands.ts';
import { CommandRefusal } from '../refusal.ts';
import type { PointsLedger, ShowState } from '../state.ts';
import type { PointsEvent } from './points-event.ts';
import type { AppliedCommand } from './points-events.ts';
import { pointsEvents } from './points-events.ts';
import { applyPointsEvent, newPointsLedger } from './points-ledger.ts';

/** Enters a command in the show's ledger. What the ledger refuses undoes the command. */
export function recordPoints(
  applied: AppliedCommand,
  settings: Partial<Settings>,
  history: SongHistoryLookup | null,
): ShowState {
  const { after } = applied;
  try {
    const events = pointsEvents(applied, history);
    return events === null ? after : enter(after, events, settings);
  } catch (error) {
    throw error instanceof Refusal ? new CommandRefusal('POINTS', error.message) : error;
  }
}

/** A singer told the host of a song that the library lacks: no command, but the show is another one by the points. */
export function recordSuggestion(
  state: ShowState,
  eventId: string,
  singerId: string,
  settings: Partial<Settings>,
): ShowState {
  const rewarded = enter(state, [{ type: 'suggestion', eventId, singerId }], settings);
  return { ...rewarded, revision: state.revision + 1 };
}

function enter(state: ShowState, events: readonly PointsEvent[], settings: Partial<Settings>): ShowState {
  const ledger = state.points ?? newPointsLedger(state.showId);
  if (ledger.showId !== state.showId) throw new Refusal('Points belong to another show.');
  const options = {
    pointsEnabled: settings.pointsEnabled !== false,
    applauseEnabled: settings.applauseEnabled !== false,
  };
  const points = events.reduce<PointsLedger>((next, event) => applyPointsEvent(next, event, options).ledger, ledger);
  return { ...state, points };
}
