/*
 * Keeps one heart vote for each file content, found by its fingerprint. Reading and writing both
 * refuse a key that is not local or whose content no `media` row has. A write answers from its own
 * arguments, without reading the vote back.
 */
import type { DatabaseSync } from 'node:sqlite';
import { isLocalRecordingKey, type RecordingKey } from '../../domain/songs/recording-key.ts';
import { parseRecordingKeys, type SongRating, validHeartVote } from '../../domain/songs/song-rating.ts';
import { Refusal } from '../../shared/refusal.ts';
import { numberOf } from './row-values.ts';

/** The host's own votes, kept for the content of a file: they outlive its name and place. */
export function readLocalRatings(db: DatabaseSync, keys: unknown): readonly SongRating[] {
  const recordings = parseRecordingKeys(keys);
  if (!recordings.every(isLocalRecordingKey)) throw new Refusal('Choose local library recordings for local ratings.');
  // Starting from `media` tells two cases apart: no row means an unknown recording, a row with a
  // null value a known one without a vote.
  const rating = db.prepare(
    `SELECT value FROM media LEFT JOIN local_song_ratings ON local_song_ratings.fingerprint = media.fingerprint
      WHERE media.fingerprint = ? LIMIT 1`,
  );
  return recordings.map((recordingKey) => {
    const row = rating.get(fingerprintOf(recordingKey));
    if (row === undefined) throw new Refusal('Local rating recording is unavailable.');
    const vote = row.value === null ? null : numberOf(row.value);
    return { recordingKey, average: vote, count: vote === null ? 0 : 1, ownVote: vote };
  });
}

/** Null takes the vote back. */
export function writeLocalRating(db: DatabaseSync, key: unknown, value: unknown, now: Date): SongRating {
  if (!isLocalRecordingKey(key) || !validHeartVote(value)) {
    throw new Refusal('Choose a local recording and 1–10 stars, or clear its rating.');
  }
  // Called only for its refusal: without it, a vote could be stored for content that the library
  // does not have.
  readLocalRatings(db, [key]);
  if (value === null) {
    db.prepare('DELETE FROM local_song_ratings WHERE fingerprint = ?').run(fingerprintOf(key));
  } else {
    db.prepare(
      `INSERT INTO local_song_ratings (fingerprint, value, updated_at) VALUES (?, ?, ?)
        ON CONFLICT (fingerprint) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
    ).run(fingerprintOf(key), value, now.toISOString());
  }
  return { recordingKey: key, average: value, count: value === null ? 0 : 1, ownVote: value };
}

/**
 * Cuts off seven characters without looking at them, so callers check the key first: `sha256:ab12`
 * gives `ab12`.
 */
function fingerprintOf(key: RecordingKey): string {
  return key.slice('sha256:'.length);
}
