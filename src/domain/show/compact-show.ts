import { isRecord } from '../../shared/record.ts';
import { receiptEvent } from './points/receipt-event.ts';
import type { CommandReceipt, PointsLedger, PointsPerformance, PointsReceipt, ShowState } from './state.ts';

/**
 * Takes out what no command can ask for any more once the show has a new host epoch, so that years of shows stay small:
 * the content of the commands of earlier launches, and who could have applauded the performances that are over. Run it
 * only together with a new epoch: a command that is sent again within a launch is recognised by its content.
 */
export function compactShow(state: ShowState): ShowState {
  const receipts = mapChanged(receiptsOfCommands(state), compactReceipt);
  const points = state.points && compactLedger(state.points);
  if (receipts === state.receipts && points === state.points) return state;
  return { ...state, receipts, ...(points && { points }) };
}

/** Some stored shows hold copies of the points ledger's receipts in their place. */
function receiptsOfCommands({ receipts }: ShowState): readonly CommandReceipt[] {
  const own = receipts.filter((receipt) => !(isRecord(receipt) && 'event' in receipt));
  return own.length === receipts.length ? receipts : own;
}

function compactLedger(ledger: PointsLedger): PointsLedger {
  const performances = mapChanged(ledger.performances, compactPerformance);
  const receipts = mapChanged(ledger.receipts, compactPointsReceipt);
  if (performances === ledger.performances && receipts === ledger.receipts) return ledger;
  return { ...ledger, performances, receipts };
}

export function compactReceipt(receipt: CommandReceipt): CommandReceipt {
  return !isRecord(receipt) || receipt.fingerprint === '' ? receipt : { ...receipt, fingerprint: '' };
}

export function compactPerformance(performance: PointsPerformance): PointsPerformance {
  if (!performance.finished || performance.eligibleListeners.length === 0) return performance;
  return { ...performance, eligibleListeners: [] };
}

/** The performance itself holds its listeners for as long as they can applaud. */
export function compactPointsReceipt(receipt: PointsReceipt): PointsReceipt {
  if (!receipt.event.includes('"participants":')) return receipt;
  const { participants, ...event } = receiptEvent(receipt) ?? {};
  if (event.type !== 'start' || participants === undefined) return receipt;
  return { ...receipt, event: JSON.stringify(event) };
}

/** The list itself when nothing in it changes. */
function mapChanged<Item>(list: readonly Item[], change: (item: Item) => Item): readonly Item[] {
  const changed = list.map(change);
  return changed.every((item, index) => item === list[index]) ? list : changed;
}
