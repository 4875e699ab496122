import type { DatabaseSync } from 'node:sqlite';
import { isMissingSongStatus } from '../../domain/songs/missing-song.ts';
import type { MissingSongRequest, MissingSongReview } from '../../domain/songs/missing-song-review.ts';
import { Refusal } from '../../shared/refusal.ts';
import { textOf, textOrNull } from './row-values.ts';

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

/** Newest first. A song that the host hasn't looked at is pending. */
export function readMissingSongs(db: DatabaseSync): readonly MissingSongReview[] {
  const rows = db
    .prepare(
      `SELECT id, singer, title, artist, created_at, status, updated_at
        FROM missing_song_requests AS request LEFT JOIN missing_song_request_reviews ON request_id = id
        ORDER BY created_at DESC, request.rowid DESC`,
    )
    .all();
  return rows.map((row) => ({
    id: textOf(row.id),
    singer: textOf(row.singer),
    title: textOf(row.title),
    artist: textOf(row.artist),
    createdAt: textOf(row.created_at),
    status: isMissingSongStatus(row.status) ? row.status : 'pending',
    updatedAt: textOrNull(row.updated_at),
  }));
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
