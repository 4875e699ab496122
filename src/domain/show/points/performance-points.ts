/*
 * Follows a performance from start to finish and pays performers and applauding singers on the
 * way. start opens a record that is not finished; finish, and applause that names a performance,
 * accept only such a record. The applause count and the applauders live in it and decide what the
 * next applause is worth and when the bonus for all listeners is due. Counts and credits move also
 * while points are off.
 */
import { Refusal } from '../../../shared/refusal.ts';
import { isBoolean } from '../field-checks.ts';
import { byGenerationId, bySingerId } from '../keyed-lists.ts';
import type { PointsLedger, PointsPerformance } from '../state.ts';
import { addPoints, checkIdentity, checkSingerList, regainCredit, spendCredit, withAccounts } from './accounts.ts';
import type { ApplauseActor, PointsEventOf, PointsOptions } from './points-event.ts';

/**
 * Indexed by the applause so far: the first three bring 10, 15 and 25, later ones RECEIVED_LATER.
 */
const RECEIVED = [10, 15, 25];
const RECEIVED_LATER = 5;
const NEW_APPLAUDER = 5;
/**
 * Indexed by how often the singer has already applauded this performance: 8, 4, 2, then nothing.
 */
const GIVEN = [8, 4, 2];
const ALL_LISTENERS = 50;

export function start(ledger: PointsLedger, event: PointsEventOf<'start'>): PointsLedger {
  const { generationId, performers, participants } = event;
  checkIdentity(generationId);
  if (byGenerationId.has(ledger.performances, generationId)) throw new Refusal('This performance already exists.');
  checkSingerList(performers);
  checkSingerList(participants);
  // The listeners are fixed here, so the bonus does not wait for a singer who joins later. With
  // participants ann and bob and performer ann, bob is the one listener.
  const started: PointsPerformance = {
    generationId,
    performers,
    eligibleListeners: participants.filter((singerId) => !performers.includes(singerId)),
    applauseCount: 0,
    applauders: [],
    singerApplause: [],
    finished: false,
  };
  return {
    ...withAccounts(ledger, [...new Set([...performers, ...participants])]),
    performances: byGenerationId.append(ledger.performances, [started]),
  };
}

export function applause(
  ledger: PointsLedger,
  { actor, generationId }: PointsEventOf<'applause'>,
  { pointsEnabled, applauseEnabled }: PointsOptions,
): PointsLedger {
  if (!applauseEnabled) throw new Refusal('Applause is turned off.');
  const performance = generationId === null ? null : runningPerformance(ledger, generationId);
  const applauder = applauderKey(actor);
  const giver = actor.role === 'singer' ? [actor.singerId] : [];
  if (giver.some((singerId) => performance?.performers.includes(singerId))) {
    throw new Refusal('You cannot applaud your own performance.');
  }
  // The credit goes before the check for a performance, so applause while nothing plays costs one
  // too. For the host the list is empty and nothing is spent.
  const paid = spendCredit(ledger, giver);
  if (performance === null) return paid;

  const { performers, applauders, applauseCount } = performance;
  const isNew = !applauders.includes(applauder);
  // A second applause that comes from someone new brings 15 + 5 = 20. The very first applauder
  // adds no extra.
  const received = (RECEIVED[applauseCount] ?? RECEIVED_LATER) + (isNew && applauders.length > 0 ? NEW_APPLAUDER : 0);
  const rewarded = performers.length > 0 ? giver : [];
  const applauded: PointsPerformance = {
    ...performance,
    applauseCount: applauseCount + 1,
    applauders: isNew ? [...applauders, applauder] : applauders,
    singerApplause: rewarded.reduce(countApplause, performance.singerApplause),
  };
  const counted = withPerformance(paid, applauded);
  if (!pointsEnabled) return counted;
  // Looks at the counts before this applause, so a singer's second one finds 1 and earns 4. For
  // the host the amount does not matter, as rewarded is empty.
  const given = GIVEN[applauseOf(performance.singerApplause, giver[0])] ?? 0;
  return awardAllListenerBonus(
    addPoints(addPoints(counted, performers, received), rewarded, given),
    applauded,
    pointsEnabled,
  );
}

function applauderKey(actor: ApplauseActor): string {
  if (actor.role === 'host') return 'host';
  if (actor.role === 'singer') return listenerKey(actor.singerId);
  throw new Refusal('Invalid applause actor.');
}

/**
 * The prefix keeps a singer whose id is "host" apart from the host.
 */
function listenerKey(singerId: string): string {
  return `singer:${singerId}`;
}

type SingerApplause = PointsPerformance['singerApplause'];

function applauseOf(counts: SingerApplause, singerId = ''): number {
  return bySingerId.find(counts, singerId)?.count ?? 0;
}

function countApplause(counts: SingerApplause, singerId: string): SingerApplause {
  const counted = { singerId, count: applauseOf(counts, singerId) + 1 };
  return counted.count === 1 ? bySingerId.append(counts, [counted]) : bySingerId.replace(counts, [counted]);
}

/** Once every listener of a performance has applauded it, each performer is paid for that. */
export function awardAllListenerBonus(
  ledger: PointsLedger,
  performance: PointsPerformance,
  enabled: boolean,
): PointsLedger {
  const { eligibleListeners, applauders, performers } = performance;
  if (!enabled || performance.allListenerBonusAwarded === true || eligibleListeners.length === 0) return ledger;
  // Applauders are distinct, so fewer of them than listeners cannot cover everyone. The host
  // counts in this length too, hence the check by name below.
  if (applauders.length < eligibleListeners.length) return ledger;
  const heard = new Set(applauders);
  if (!eligibleListeners.every((singerId) => heard.has(listenerKey(singerId)))) return ledger;
  return withPerformance(addPoints(ledger, performers, ALL_LISTENERS), {
    ...performance,
    allListenerBonusAwarded: true,
  });
}

export function finish(
  ledger: PointsLedger,
  { generationId, completed }: PointsEventOf<'finish'>,
  pointsEnabled: boolean,
): PointsLedger {
  if (!isBoolean(completed)) throw new Refusal('Invalid performance outcome.');
  const finished = { ...runningPerformance(ledger, generationId), finished: true };
  // The bonus is tried again here, which pays it if points were off when the last listener
  // applauded and are on now. Passing the finished record keeps the copy with the bonus flag
  // finished.
  const celebrated = awardAllListenerBonus(withPerformance(ledger, finished), finished, pointsEnabled);
  return completed ? regainCredit(celebrated, finished.performers) : celebrated;
}

function runningPerformance(ledger: PointsLedger, generationId: string): PointsPerformance {
  const performance = byGenerationId.find(ledger.performances, generationId);
  if (performance === undefined || performance.finished) {
    throw new Refusal('This performance is no longer accepting applause.');
  }
  return performance;
}

function withPerformance(ledger: PointsLedger, performance: PointsPerformance): PointsLedger {
  return { ...ledger, performances: byGenerationId.replace(ledger.performances, [performance]) };
}
