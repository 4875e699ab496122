/*
 * Keeps each singer's points and applause credits inside a ledger that is copied and not altered
 * in place. Changes to points or credits go through one helper, which first opens the accounts it
 * needs and then puts the changed ones back, so a caller does not have to open them. Input that
 * breaks a rule throws a Refusal, and the ledger passed in stays as it was.
 */
import { Refusal } from '../../../shared/refusal.ts';
import { shortString } from '../../../shared/short-string.ts';
import { isDistinct } from '../field-checks.ts';
import { bySingerId } from '../keyed-lists.ts';
import type { PointsAccount, PointsLedger } from '../state.ts';

const FIRST_CREDITS = 3;
export const MAX_CREDITS = 5;

export function checkIdentity(value: unknown): void {
  if (!shortString(value)) throw new Refusal('Invalid points identity.');
}

export function checkSingerList(value: unknown): void {
  if (!Array.isArray(value)) throw new Refusal('Invalid singer list.');
  value.forEach(checkIdentity);
  if (!isDistinct(value)) throw new Refusal('Duplicate singer identity.');
}

/** Every singer whom an event names gets an account, also while points are off. */
export function withAccounts(ledger: PointsLedger, singerIds: readonly string[]): PointsLedger {
  singerIds.forEach(checkIdentity);
  // Ids are compared with the ledger and not with one another, so callers pass each new singer
  // once; start merges its two lists through a Set for this.
  const added = singerIds
    .filter((singerId) => !bySingerId.has(ledger.accounts, singerId))
    .map((singerId) => ({ singerId, points: 0, credits: FIRST_CREDITS }));
  return { ...ledger, accounts: bySingerId.append(ledger.accounts, added) };
}

export function addPoints(ledger: PointsLedger, singerIds: readonly string[], points: number): PointsLedger {
  return changeAccounts(ledger, singerIds, (account) => ({ ...account, points: account.points + points }));
}

export function spendCredit(ledger: PointsLedger, singerIds: readonly string[]): PointsLedger {
  // A singer without an account gets 3 credits just before this runs, so a first applause leaves
  // 2.
  return changeAccounts(ledger, singerIds, (account) => {
    if (account.credits < 1) throw new Refusal('No applause credits remain.');
    return { ...account, credits: account.credits - 1 };
  });
}

export function regainCredit(ledger: PointsLedger, singerIds: readonly string[]): PointsLedger {
  // At 5 credits the sum would be 6, and the cap keeps it at 5.
  return changeAccounts(ledger, singerIds, (account) => ({
    ...account,
    credits: Math.min(MAX_CREDITS, account.credits + 1),
  }));
}

function changeAccounts(
  ledger: PointsLedger,
  singerIds: readonly string[],
  change: (account: PointsAccount) => PointsAccount,
): PointsLedger {
  if (singerIds.length === 0) return ledger;
  const known = withAccounts(ledger, singerIds);
  const changed = singerIds.flatMap((singerId) => bySingerId.find(known.accounts, singerId) ?? []).map(change);
  return { ...known, accounts: bySingerId.replace(known.accounts, changed) };
}
