import { isRecord } from '../../../shared/record.ts';
import type { PointsReceipt } from '../state.ts';

/** What a stored receipt says, or null when its text can't be read. */
export function receiptEvent({ event }: PointsReceipt): Readonly<Record<string, unknown>> | null {
  try {
    const parsed: unknown = JSON.parse(event);
    return isRecord(parsed) ? parsed : null;
  } catch {
    return null;
  }
}
