/*
 * Turns a number of days into a window of UTC calendar days that ends today, and tells whether a
 * song's own day falls into it. Captured metadata, release dates and added dates go through
 * libraryDate, and the first that yields a day decides, even when a later one would fall inside
 * the window. Both exports count today as the first day, so they agree on the same `days`.
 */
import type { CapturedMetadataField, StreamingSource } from '../songs/library-version.ts';
import { capturedMetadataValue } from './captured-metadata.ts';
import { libraryDate } from './track-facts.ts';

export const DEFAULT_LATEST_TRACK_DAYS = 30;
export const MAX_LATEST_TRACK_DAYS = 365;

const DAY_MS = 86_400_000;

export interface DayRange {
  readonly from: string;
  readonly through: string;
}

export function recentTrackRange(days: number, nowMs: number): DayRange | null {
  if (!Number.isInteger(days) || days < 1 || days > MAX_LATEST_TRACK_DAYS || !Number.isFinite(nowMs)) return null;
  // Both ends count, hence the minus one: 1 gives today twice, and 30 goes back 29 days.
  return { from: utcDay(nowMs - (days - 1) * DAY_MS), through: utcDay(nowMs) };
}

function utcDay(timeMs: number): string {
  return new Date(timeMs).toISOString().slice(0, 10);
}

/** A version of the library, or a search result of the same shape. */
export interface DatedSong {
  readonly source?: StreamingSource | null;
  readonly catalogTrack?: unknown;
  readonly metadataFields?: readonly CapturedMetadataField[];
  readonly releaseDate?: string | null;
  readonly localAddedDate?: string | null;
  readonly dateAdded?: string | null;
}

/** The day that makes a song one of the latest tracks, or null when it is none of them. */
export function latestTrackDay(
  song: DatedSong,
  addedDate: string | null | undefined,
  days: number | null | undefined,
  nowMs: number,
): string | null {
  if (!days) return null;
  const day = trackDay(song, addedDate);
  if (day === null) return null;
  // Whole UTC days since `day`: 0 is today, and with `days` at 30 the oldest that passes is 29. A
  // future day gives a negative age and is refused.
  const age = Math.floor(nowMs / DAY_MS) - Date.parse(day) / DAY_MS;
  return age >= 0 && age < days ? day : null;
}

function trackDay(song: DatedSong, addedDate: string | null | undefined): string | null {
  const captured = (key: string) => libraryDate(capturedMetadataValue(song.metadataFields, key));
  const released = captured('release date') ?? libraryDate(song.releaseDate);
  if (released !== null) return released;
  const isLocal = (song.source ?? null) === null && (song.catalogTrack ?? null) === null;
  if (isLocal) return libraryDate(song.localAddedDate) ?? libraryDate(addedDate);
  return (
    captured('video publication date') ??
    captured('video upload date') ??
    captured('date added') ??
    libraryDate(song.dateAdded)
  );
}
