import { randomUUID } from 'node:crypto';
import type { DatabaseSync, SQLTagStore } from 'node:sqlite';
import type { MissingSongInput } from '../../../domain/songs/missing-song.ts';
import { digestOf } from '../../../machine/secrets.ts';
import type { GuestOutcome } from '../../../remote/guest-records.ts';
import { guestText, MAX_GUEST_TEXT } from '../../../remote/guest-text.ts';
import { insertMissingSong } from '../../store/missing-songs.ts';
import { textOf } from '../../store/row-values.ts';
import type { AuthenticatedGuest } from './guest-access.ts';

/** The first answer to each command of a guest, kept for good: a phone that lost it can ask again, or say the same again. */
export class GuestReceipts {
  readonly #db: DatabaseSync;
  readonly #sql: SQLTagStore;

  constructor(db: DatabaseSync) {
    this.#db = db;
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

  /** The guest hears of it when the host has found the song. */
  addMissingSong(guest: AuthenticatedGuest, song: MissingSongInput): void {
    const id = randomUUID();
    insertMissingSong(this.#db, { ...song, id, createdAt: new Date().toISOString() });
    this.#sql.run`INSERT INTO remote_missing_song_owners (request_id, guest_id, singer_id, show_id)
      VALUES (${id}, ${guest.id}, ${guest.singerId}, ${guest.showId})`;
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
