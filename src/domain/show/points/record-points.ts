import { Refusal } from '../../../shared/refusal.ts';
import type { Settings } from '../../settings/settings.ts';
import type { SongHistoryLookup } from '../commands.ts';
import { CommandRefusal } from '../refusal.ts';
import type { PointsLedger, ShowState } from '../state.ts';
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
    if (events === null) return after;
    const ledger = after.points ?? newPointsLedger(after.showId);
    if (ledger.showId !== after.showId) throw new Refusal('Points belong to another show.');
    const options = {
      pointsEnabled: settings.pointsEnabled !== false,
      applauseEnabled: settings.applauseEnabled !== false,
    };
    const points = events.reduce<PointsLedger>((next, event) => applyPointsEvent(next, event, options).ledger, ledger);
    return { ...after, points };
  } catch (error) {
    throw error instanceof Refusal ? new CommandRefusal('POINTS', error.message) : error;
  }
}
