import type { DatabaseSync, SQLOutputValue } from 'node:sqlite';
import { isMissingSongStatus } from '../../domain/songs/missing-song.ts';
import type { MissingSongRequest, MissingSongReview } from '../../domain/songs/missing-song-review.ts';
import { Refusal } from '../../shared/refusal.ts';
import { numberOf, textOf, textOrNull } from './row-values.ts';

export function insertMissingSong(db: DatabaseSync, request: MissingSongRequest): void {
  const { id, singer, title, artist, createdAt } = request;
  db.prepare('INSERT INTO missing_song_requests (id, singer, title, artist, created_at) VALUES (?, ?, ?, ?, ?)').run(
    id,
    singer,
    title,
    artist,
    createdAt,
  );
}

const REVIEWS = `SELECT request.rowid AS row_id, id, singer, title, artist, created_at, status, updated_at
  FROM missing_song_requests AS request LEFT JOIN missing_song_request_reviews ON request_id = id`;

/**
 * All songs that were missed, with what the host makes of them. There may be tens of thousands: after the first look only
 * those are read that have come since, and the others stay the same objects.
 */
export class MissingSongs {
  readonly #db: DatabaseSync;
  #reviews: readonly MissingSongReview[] = [];
  /** None is ever deleted: what came later has a higher number. */
  #lastRow = 0;

  constructor(db: DatabaseSync) {
    this.#db = db;
  }

  /** Newest first. */
  reviews(): readonly MissingSongReview[] {
    const rows = this.#db.prepare(`${REVIEWS} WHERE row_id > ? ORDER BY row_id DESC`).all(this.#lastRow);
    if (rows.length === 0) return this.#reviews;
    this.#lastRow = numberOf(rows[0]?.row_id);
    const songs = rows.map(reviewOf).concat(this.#reviews);
    // They are, unless the clock was set back.
    const isInOrder = rows.every((_, index) => byTime(songs[index], songs[index + 1]) <= 0);
    this.#reviews = isInOrder ? songs : songs.toSorted(byTime);
    return this.#reviews;
  }

  /** After the host has made something else of it. */
  readAgain(id: string): void {
    const place = this.#reviews.findIndex((song) => song.id === id);
    const row = this.#db.prepare(`${REVIEWS} WHERE id = ?`).get(id);
    if (place >= 0 && row) this.#reviews = this.#reviews.with(place, reviewOf(row));
  }
}

function byTime(one: MissingSongReview | undefined, other: MissingSongReview | undefined): number {
  const [time, otherTime] = [one?.createdAt ?? '', other?.createdAt ?? ''];
  return Number(time < otherTime) - Number(time > otherTime);
}

function reviewOf(row: Readonly<Record<string, SQLOutputValue>>): MissingSongReview {
  return {
    id: textOf(row.id),
    singer: textOf(row.singer),
    title: textOf(row.title),
    artist: textOf(row.artist),
    createdAt: textOf(row.created_at),
    status: isMissingSongStatus(row.status) ? row.status : 'pending',
    updatedAt: textOrNull(row.updated_at),
  };
}

/** Without what the host made of them. */
export function requestsOf(reviews: readonly MissingSongReview[]): readonly MissingSongRequest[] {
  return reviews.map(({ status, updatedAt, ...request }) => request);
}

/** Only inside a transaction. False when the song no longer has the status that the host saw. */
export function changeMissingSongStatus(
  db: DatabaseSync,
  id: unknown,
  expected: unknown,
  next: unknown,
  now: Date,
): boolean {
  if (typeof id !== 'string' || id === '' || id.length > 200 || ![expected, next].every(isMissingSongStatus)) {
    throw new Refusal('Invalid missing-song review.');
  }
  const row = db
    .prepare(
      `SELECT coalesce(status, 'pending') AS status
        FROM missing_song_requests LEFT JOIN missing_song_request_reviews ON request_id = id WHERE id = ?`,
    )
    .get(id);
  if (row?.status !== expected) return false;
  if (next !== expected) {
    db.prepare(
      `INSERT INTO missing_song_request_reviews (request_id, status, updated_at) VALUES (?, ?, ?)
        ON CONFLICT (request_id) DO UPDATE SET status = excluded.status, updated_at = excluded.updated_at`,
    ).run(id, String(next), now.toISOString());
  }
  return true;
}
