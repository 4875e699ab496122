import { isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import { isRecordingKey, MAX_RATING_KEYS, type RecordingKey } from './recording-key.ts';

/** The ratings of one recording as the host sees them. */
export interface SongRating {
  readonly recordingKey: RecordingKey;
  /** 1 to 10; null while nobody has voted. */
  readonly average: number | null;
  readonly count: number;
  /** The host's own vote. */
  readonly ownVote: number | null;
}

/** True for a vote from 1 to 10, and for null, which clears one. */
export function validHeartVote(value: unknown): value is number | null {
  return value === null || (Number.isInteger(value) && Number(value) >= 1 && Number(value) <= 10);
}

export function parseRecordingKeys(value: unknown): readonly RecordingKey[] {
  if (
    !Array.isArray(value) ||
    value.length > MAX_RATING_KEYS ||
    !value.every(isRecordingKey) ||
    new Set(value).size !== value.length
  ) {
    throw new Refusal('Choose up to 100 distinct recordings for ratings.');
  }
  return [...value];
}

export function parseSongRating(value: unknown): SongRating | null {
  if (!isRecord(value)) return null;
  const { recordingKey, average, count, ownVote } = value;
  if (!isRecordingKey(recordingKey) || !isCount(count) || !isAverage(average) || !validHeartVote(ownVote)) return null;
  if (count === 0 ? average !== null || ownVote !== null : average === null) return null;
  return { recordingKey, average, count, ownVote };
}

function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0;
}

function isAverage(value: unknown): value is number | null {
  return value === null || (typeof value === 'number' && value >= 1 && value <= 10);
}
