/*
 * Decides whether an unknown value is a points ledger that fits one show. Small predicates for
 * single entries come first and close over the known singer ids; the final expression applies them
 * list by list and stops at the first failure. A true result narrows the value to PointsLedger, so
 * callers may read its fields from then on.
 */
import { isRecord } from '../../../shared/record.ts';
import { isBoolean, isDistinct, isListOf, isOptional, isText, isWholeNumber, nonempty } from '../field-checks.ts';
import type { PointsLedger } from '../state.ts';
import { MAX_CREDITS } from './accounts.ts';

/** The rules of a stored ledger. `singerIds` are all the singers that the show ever had. */
export function validPoints(value: unknown, showId: string, singerIds: ReadonlySet<unknown>): value is PointsLedger {
  const isSinger = (id: unknown): id is string => singerIds.has(id);
  // A singer may appear once per list, so a repeated id fails as an unknown one does.
  const isSingerList = (list: unknown): list is readonly string[] => isListOf(list, isSinger) && isDistinct(list);

  const isAward = (award: Entry): boolean => nonempty(award.requestId) && isSinger(award.singerId);
  const isFact = (fact: Entry): boolean =>
    nonempty(fact.requestId) && isBoolean(fact.everQueuedOrSung) && isSingerList(fact.sungBy);
  // The cap itself is allowed: credits equal to MAX_CREDITS pass, one more fails.
  const isAccount = ({ singerId, points, credits }: Entry): boolean =>
    isSinger(singerId) && isWholeNumber(points) && isWholeNumber(credits) && credits <= MAX_CREDITS;
  const isCount = ({ singerId, count }: Entry): boolean => isSinger(singerId) && isWholeNumber(count);
  const isPerformance = (performance: Entry): boolean => {
    const { performers, eligibleListeners, applauders } = performance;
    // The order counts: both singer lists are proved to be lists before some and includes run on
    // them. Nobody may be performer and eligible listener of the same performance.
    return (
      nonempty(performance.generationId) &&
      isWholeNumber(performance.applauseCount) &&
      isBoolean(performance.finished) &&
      isOptional(performance.allListenerBonusAwarded, isBoolean) &&
      isSingerList(performers) &&
      isSingerList(eligibleListeners) &&
      !eligibleListeners.some((id) => performers.includes(id)) &&
      isListOf(applauders, nonempty) &&
      isDistinct(applauders) &&
      isUniqueList(performance.singerApplause, isCount, (entry) => entry.singerId)
    );
  };
  const isReceipt = (receipt: Entry): boolean => nonempty(receipt.id) && isText(receipt.event);

  // The last three lists may be absent, and a ledger without them passes; when present they must
  // obey the same rules as the others.
  return (
    isRecord(value) &&
    value.version === 1 &&
    value.showId === showId &&
    isUniqueList(value.accounts, isAccount, (account) => account.singerId) &&
    isUniqueList(value.performances, isPerformance, (performance) => performance.generationId) &&
    isUniqueList(value.receipts, isReceipt, (receipt) => receipt.id) &&
    (value.queueAwards === undefined || isUniqueList(value.queueAwards, isAward, awardKey)) &&
    (value.duetAwards === undefined || isUniqueList(value.duetAwards, isAward, awardKey)) &&
    (value.queueFacts === undefined || isUniqueList(value.queueFacts, isFact, (fact) => fact.requestId))
  );
}

type Entry = Readonly<Record<string, unknown>>;

/**
 * One request may carry awards for several singers, so the pair is the key: r1 with a and r1 with
 * b may stand together, r1 with a twice may not. JSON text keeps both ids apart whatever
 * characters they contain.
 */
function awardKey(award: Entry): string {
  return JSON.stringify([award.requestId, award.singerId]);
}

/**
 * The record check has to come first, because check and keyOf read fields of the entries.
 */
function isUniqueList(value: unknown, check: (entry: Entry) => boolean, keyOf: (entry: Entry) => unknown): boolean {
  return isListOf(value, isRecord) && value.every(check) && isDistinct(value.map(keyOf));
}
