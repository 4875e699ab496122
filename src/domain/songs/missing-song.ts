/*
 * Checks a request for a missing song and the status such a request can have.
 */
import { isRecord } from '../../shared/record.ts';

/**
 * The type below is derived from this list, so a status added here is known to both the type and
 * the check.
 */
export const MISSING_SONG_STATUSES = ['pending', 'reviewing', 'fulfilled', 'declined'] as const;

export type MissingSongStatus = (typeof MISSING_SONG_STATUSES)[number];

export interface MissingSongInput {
  readonly singer: string;
  readonly title: string;
  /** May be empty. */
  readonly artist: string;
}

export function isMissingSongStatus(value: unknown): value is MissingSongStatus {
  return MISSING_SONG_STATUSES.some((status) => status === value);
}

/**
 * Gives a new object with just these three fields; others are dropped. The artist may be blank but
 * must be text, so a request without one is refused.
 */
export function normalizeMissingRequest(value: unknown): MissingSongInput | null {
  if (!isRecord(value)) return null;
  const singer = trimmedText(value.singer, 1, 100);
  const title = trimmedText(value.title, 1, 200);
  const artist = trimmedText(value.artist, 0, 200);
  return singer === null || title === null || artist === null ? null : { singer, title, artist };
}

/**
 * The limits, both inclusive, apply to the trimmed text.
 */
function trimmedText(value: unknown, minimum: number, maximum: number): string | null {
  if (typeof value !== 'string') return null;
  const text = value.trim();
  return text.length >= minimum && text.length <= maximum ? text : null;
}
