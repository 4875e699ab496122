import type { DatabaseSync } from 'node:sqlite';
import { MAX_GUEST_FULFILLMENTS, MAX_SUGGESTION_ID, MAX_SUGGESTION_TITLE } from '../../../remote/guest-stage.ts';
import { isGuestName } from '../../../remote/guest-text.ts';
import { textOf } from '../../store/row-values.ts';
import type { AuthenticatedGuest } from './guest-access.ts';

export interface FulfilledSuggestion {
  readonly id: string;
  readonly title: string;
}

/** Finds the songs that a guest has missed and that the host now has, the latest first. */
export function fulfilledSuggestions(db: DatabaseSync): (guest: AuthenticatedGuest) => readonly FulfilledSuggestion[] {
  // The CROSS JOIN keeps the order: one guest has few wishes, and the host has fulfilled many.
  const latest = db.prepare(
    `SELECT request.id, request.title
      FROM remote_missing_song_owners AS owner
      CROSS JOIN missing_song_request_reviews AS review ON review.request_id = owner.request_id
      JOIN missing_song_requests AS request ON request.id = owner.request_id
      WHERE owner.guest_id = ? AND owner.singer_id = ? AND owner.show_id = ? AND review.status = 'fulfilled'
      ORDER BY review.updated_at DESC, request.id LIMIT ${MAX_GUEST_FULFILLMENTS}`,
  );
  return ({ id, singerId, showId }) =>
    latest
      .all(id, singerId, showId)
      .map((row) => ({ id: textOf(row.id), title: textOf(row.title) }))
      .filter((song) => isGuestName(song.id, MAX_SUGGESTION_ID) && isGuestName(song.title, MAX_SUGGESTION_TITLE));
}
