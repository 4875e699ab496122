/*
 * Applies points events to a ledger, each at most once. An event is checked against the receipts,
 * then handed to the function for its type, and last its JSON text is stored as a receipt under
 * its id. The ledger passed in is not altered, so the caller must keep the one that is returned.
 */
import { isRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { byId } from '../keyed-lists.ts';
import type { PointsLedger } from '../state.ts';
import { addPoints, checkIdentity, withAccounts } from './accounts.ts';
import { applause, finish, start } from './performance-points.ts';
import type { PointsEvent, PointsOptions } from './points-event.ts';
import { assignQueue, duetPartner, queue, rememberQueue } from './queue-points.ts';

const PHOTO = 24;
const SUGGESTION = 10;

export function newPointsLedger(showId: string): PointsLedger {
  checkIdentity(showId);
  // The lists of queue facts and awards are left out; the code that reads them takes a missing
  // list as empty.
  return { version: 1, showId, accounts: [], performances: [], receipts: [] };
}

/** Applies an event once: the same event again changes nothing. */
export function applyPointsEvent(
  ledger: PointsLedger,
  event: PointsEvent,
  options: PointsOptions,
): { readonly ledger: PointsLedger; readonly applied: boolean } {
  checkIdentity(event.eventId);
  if (!isRecord(ledger) || ledger.version !== 1 || !Array.isArray(ledger.receipts)) {
    throw new Refusal('Invalid points ledger.');
  }
  // The options are no part of the text, so an event that was applied while points were off is not
  // paid when it comes again with points on.
  const text = JSON.stringify(event);
  const receipt = byId.find(ledger.receipts, event.eventId);
  if (receipt?.event === text) return { ledger, applied: false };
  if (receipt !== undefined) throw new Refusal('Points event identity is already in use.');
  const next = applyEvent(ledger, event, options);
  // Reached only if applyEvent did not throw, so a refused event leaves no receipt and can be sent
  // again.
  const receipts = byId.append(next.receipts, [{ id: event.eventId, event: text }]);
  return { ledger: { ...next, receipts }, applied: true };
}

function applyEvent(ledger: PointsLedger, event: PointsEvent, options: PointsOptions): PointsLedger {
  const { pointsEnabled } = options;
  switch (event.type) {
    case 'join':
      return withAccounts(ledger, [event.singerId]);
    case 'queue':
      return queue(ledger, event, pointsEnabled);
    case 'rememberQueue':
      return rememberQueue(ledger, event);
    case 'assignQueue':
      return assignQueue(ledger, event, pointsEnabled);
    case 'duetPartner':
      return duetPartner(ledger, event, pointsEnabled);
    case 'start':
      return start(ledger, event);
    case 'applause':
      return applause(ledger, event, options);
    case 'finish':
      return finish(ledger, event, pointsEnabled);
    case 'photo':
      // With points off, adding 0 still opens the singer's account.
      return addPoints(ledger, [event.singerId], pointsEnabled ? PHOTO : 0);
    case 'suggestion':
      return addPoints(ledger, [event.singerId], pointsEnabled ? SUGGESTION : 0);
    default:
      throw new Refusal('Invalid points event.');
  }
}
