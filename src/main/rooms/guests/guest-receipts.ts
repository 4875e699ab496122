import type { DatabaseSync, SQLTagStore } from 'node:sqlite';
import { digestOf } from '../../../machine/secrets.ts';
import type { GuestOutcome } from '../../../remote/guest-records.ts';
import { guestText, MAX_GUEST_TEXT } from '../../../remote/guest-text.ts';
import { textOf } from '../../store/row-values.ts';

/** The first answer to each command of a guest, kept for good: a phone that lost it can ask again, or say the same again. */
export class GuestReceipts {
  readonly #sql: SQLTagStore;

  constructor(db: DatabaseSync) {
    this.#sql = db.createTagStore();
  }

  /** Null: the guest never gave such a command. */
  find(guestId: string, commandId: string): { readonly fingerprint: string; readonly outcome: GuestOutcome } | null {
    const row = this.#sql.get`SELECT fingerprint, outcome FROM remote_receipts
      WHERE guest_id = ${guestId} AND command_id = ${commandId}`;
    if (row === undefined) return null;
    const outcome: GuestOutcome = JSON.parse(textOf(row.outcome));
    return { fingerprint: textOf(row.fingerprint), outcome };
  }

  keep(guestId: string, commandId: string, fingerprint: string, outcome: GuestOutcome): void {
    this.#sql.run`INSERT INTO remote_receipts (guest_id, command_id, fingerprint, outcome)
      VALUES (${guestId}, ${commandId}, ${fingerprint}, ${JSON.stringify(outcome)})`;
  }
}

/** Tells whether a command is the same again. */
export function fingerprintOf(content: readonly (string | number)[]): string {
  return digestOf(JSON.stringify(content));
}

/** Phones refuse an answer with a text that they wouldn't show. */
export function forPhones(outcome: GuestOutcome): GuestOutcome {
  return outcome.ok ? outcome : { ...outcome, message: guestText(outcome.message, MAX_GUEST_TEXT) };
}
