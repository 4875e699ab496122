/*
 * Pays singers for requesting a song, for taking a request over and for singing a duet.
 * rememberQueue stores the facts about a song when it is requested, and assignQueue prices it from
 * them for a later singer. Awards are pairs of request and singer, in one list for songs and one
 * for duets, and assignQueue and duetPartner do not pay a pair that is already listed. With points
 * off, accounts are opened and facts stored, but nothing is paid or listed.
 */
import { Refusal } from '../../../shared/refusal.ts';
import { isBoolean, isOptional } from '../field-checks.ts';
import { byRequestId } from '../keyed-lists.ts';
import type { PointsLedger, PointsReceipt, RequestAward } from '../state.ts';
import { addPoints, checkIdentity, checkSingerList, withAccounts } from './accounts.ts';
import type { PointsEventOf } from './points-event.ts';
import { receiptEvent } from './receipt-event.ts';

const QUEUED = 12;
const NEW_TO_THE_SHOW = 6;
const NEVER_SUNG = 18;
const DUET = 14;

export function queue(ledger: PointsLedger, event: PointsEventOf<'queue'>, pointsEnabled: boolean): PointsLedger {
  const { singerId, coSingerId, requestId, sungEarlierThisShow, everQueuedOrSung } = event;
  if (!isBoolean(sungEarlierThisShow) || !isBoolean(everQueuedOrSung) || !isOptional(event.isDuet, isBoolean)) {
    throw new Refusal('Invalid song history.');
  }
  // This also keeps the ids passed to withAccounts distinct.
  if (coSingerId === singerId) throw new Refusal('Choose a different duet singer.');
  const partners = coSingerId === undefined ? [] : [coSingerId];
  const singers = [singerId, ...partners];
  const joined = withAccounts(ledger, singers);
  if (!pointsEnabled) return joined;

  const isDuet = event.isDuet === true || coSingerId !== undefined;
  // A fresh duet brings the singer 12 + 6 + 18 + 14 = 50 and a named partner 14.
  const earned = songPoints(!sungEarlierThisShow, !everQueuedOrSung) + (isDuet ? DUET : 0);
  const paid = addPoints(addPoints(joined, [singerId], earned), partners, DUET);
  // Without a request id there is nothing to tie an award to, so the points stand alone.
  if (requestId === undefined) return paid;
  checkIdentity(requestId);
  // The singer is listed for the song and both singers for the duet, so a later edit that names
  // them again does not pay them twice.
  return {
    ...paid,
    queueAwards: withAwards(paid.queueAwards, requestId, [singerId]),
    ...(isDuet && { duetAwards: withAwards(paid.duetAwards, requestId, singers) }),
  };
}

export function rememberQueue(ledger: PointsLedger, event: PointsEventOf<'rememberQueue'>): PointsLedger {
  const { requestId, everQueuedOrSung, sungBy } = event;
  const queueFacts = ledger.queueFacts ?? [];
  checkIdentity(requestId);
  if (!isBoolean(everQueuedOrSung)) throw new Refusal('Invalid song history.');
  checkSingerList(sungBy);
  if (byRequestId.has(queueFacts, requestId)) throw new Refusal('Queue history already exists.');
  return { ...ledger, queueFacts: byRequestId.append(queueFacts, [{ requestId, everQueuedOrSung, sungBy }]) };
}

/** A singer who takes a request over earns what its song was worth when it was asked for, once. */
export function assignQueue(
  ledger: PointsLedger,
  { requestId, singerId }: PointsEventOf<'assignQueue'>,
  pointsEnabled: boolean,
): PointsLedger {
  checkIdentity(requestId);
  const joined = withAccounts(ledger, [singerId]);
  if (!pointsEnabled || hasAward(ledger.queueAwards, requestId, singerId)) return joined;
  if (hasQueueReceipt(ledger.receipts, requestId, singerId)) return joined;
  const fact = byRequestId.find(ledger.queueFacts ?? [], requestId);
  // An empty sungBy gives true, and so does a list with just this singer. If only ann sang the
  // song before, ann gets 12 + 6 = 18 and bob 12. Without a stored fact both extras fall away and
  // 12 remains.
  const isNewToTheShow = fact?.sungBy.every((singer) => singer === singerId) ?? false;
  return {
    ...addPoints(joined, [singerId], songPoints(isNewToTheShow, fact?.everQueuedOrSung === false)),
    queueAwards: withAwards(ledger.queueAwards, requestId, [singerId]),
  };
}

export function duetPartner(
  ledger: PointsLedger,
  { requestId, singerId }: PointsEventOf<'duetPartner'>,
  pointsEnabled: boolean,
): PointsLedger {
  checkIdentity(requestId);
  const joined = withAccounts(ledger, [singerId]);
  if (!pointsEnabled || hasAward(ledger.duetAwards, requestId, singerId)) return joined;
  // The points and the award go into the same new ledger, so the next event for this pair finds it
  // listed.
  return {
    ...addPoints(joined, [singerId], DUET),
    duetAwards: withAwards(ledger.duetAwards, requestId, [singerId]),
  };
}

function songPoints(isNewToTheShow: boolean, isNeverSung: boolean): number {
  return QUEUED + (isNewToTheShow ? NEW_TO_THE_SHOW : 0) + (isNeverSung ? NEVER_SUNG : 0);
}

function hasAward(awards: readonly RequestAward[] = [], requestId: string, singerId: string): boolean {
  return awards.some((award) => award.requestId === requestId && award.singerId === singerId);
}

function withAwards(
  awards: readonly RequestAward[] = [],
  requestId: string,
  singerIds: readonly string[],
): readonly RequestAward[] {
  const added = singerIds.filter((singerId) => !hasAward(awards, requestId, singerId));
  return [...awards, ...added.map((singerId) => ({ requestId, singerId }))];
}

/**
 * Requests that were made while points were off, or before awards were kept, show only in their receipts. Of all those
 * in a long show, only the ones that can be about the request are worth parsing.
 */
function hasQueueReceipt(receipts: readonly PointsReceipt[], requestId: string, singerId: string): boolean {
  // Quoted as JSON so that it matches the receipt text also where an id holds characters that are
  // escaped there.
  const quotedId = JSON.stringify(requestId);
  return receipts.some((receipt) => {
    // The type is the first field of an event, so the start of the text tells a queue event
    // without parsing. The quoted id may also stand in another field, so the parsed fields decide.
    if (!receipt.event.startsWith('{"type":"queue",') || !receipt.event.includes(quotedId)) return false;
    const event = receiptEvent(receipt);
    return event?.requestId === requestId && event.singerId === singerId;
  });
}
