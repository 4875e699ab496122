import { randomUUID } from 'node:crypto';
import type { DatabaseSync, SQLTagStore } from 'node:sqlite';
import type { MissingSongInput } from '../../../domain/songs/missing-song.ts';
import { MAX_GUEST_FULFILLMENTS, MAX_SUGGESTION_ID, MAX_SUGGESTION_TITLE } from '../../../remote/guest-stage.ts';
import { isGuestName } from '../../../remote/guest-text.ts';
import { insertMissingSong } from '../../store/missing-songs.ts';
import { numberOf, textOf } from '../../store/row-values.ts';
import type { AuthenticatedGuest } from './guest-access.ts';

export interface FulfilledSuggestion {
  readonly id: string;
  readonly title: string;
}

/** The songs that guests have missed, each guest's own. */
export class GuestSuggestions {
  readonly #db: DatabaseSync;
  readonly #sql: SQLTagStore;
  /**
   * Their ids, by guest. The table has no index for that, and may hold years: it is gone through once for each guest. The id
   * of a song that couldn't be saved stays here, and leads nowhere.
   */
  readonly #own = new Map<string, string[]>();

  constructor(db: DatabaseSync) {
    this.#db = db;
    this.#sql = db.createTagStore();
  }

  /** The guest hears of it when the host has found the song. */
  add(guest: AuthenticatedGuest, song: MissingSongInput): void {
    const own = this.#idsOf(guest);
    const id = randomUUID();
    insertMissingSong(this.#db, { ...song, id, createdAt: new Date().toISOString() });
    this.#sql.run`INSERT INTO remote_missing_song_owners (request_id, guest_id, singer_id, show_id)
      VALUES (${id}, ${guest.id}, ${guest.singerId}, ${guest.showId})`;
    own.push(id);
  }

  // In both questions a CROSS JOIN keeps the order: one guest has missed few songs, and all of them together many.

  /** How many the host has neither fulfilled nor declined. */
  unanswered(guest: AuthenticatedGuest): number {
    const row = this.#sql.get`SELECT count(*) AS count
      FROM json_each(${JSON.stringify(this.#idsOf(guest))}) AS own
      CROSS JOIN missing_song_requests AS request ON request.id = own.value
      LEFT JOIN missing_song_request_reviews AS review ON review.request_id = own.value
      WHERE coalesce(review.status, 'pending') NOT IN ('fulfilled', 'declined')`;
    return numberOf(row?.count);
  }

  /** Those that the host now has, the latest first. */
  fulfilled(guest: AuthenticatedGuest): readonly FulfilledSuggestion[] {
    const own = this.#idsOf(guest);
    if (own.length === 0) return [];
    return this.#sql.all`SELECT request.id, request.title
      FROM json_each(${JSON.stringify(own)}) AS own
      CROSS JOIN missing_song_request_reviews AS review ON review.request_id = own.value
      JOIN missing_song_requests AS request ON request.id = own.value
      WHERE review.status = 'fulfilled'
      ORDER BY review.updated_at DESC, request.id LIMIT ${MAX_GUEST_FULFILLMENTS}`
      .map((row) => ({ id: textOf(row.id), title: textOf(row.title) }))
      .filter((song) => isGuestName(song.id, MAX_SUGGESTION_ID) && isGuestName(song.title, MAX_SUGGESTION_TITLE));
  }

  #idsOf({ id, singerId, showId }: AuthenticatedGuest): string[] {
    const known = this.#own.get(id);
    if (known) return known;
    const rows = this.#sql.all`SELECT request_id FROM remote_missing_song_owners
      WHERE guest_id = ${id} AND singer_id = ${singerId} AND show_id = ${showId}`;
    const own = rows.map((row) => textOf(row.request_id));
    this.#own.set(id, own);
    return own;
  }
}
