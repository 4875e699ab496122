/*
 * Decides which version here, if any, stands for each song of a playlist file, and reads where the
 * playlist shall go. `matchPlaylist` gives one outcome per song in the order of the songs, so
 * callers can pair the two lists by index. `parsePlaylistDestination` takes an unknown value and
 * gives null unless it has exactly the expected form.
 */
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import { shortString } from '../../shared/short-string.ts';
import type { RecordingKey } from '../songs/recording-key.ts';

/** What became of one song of a playlist file. */
export type PlaylistMatch =
  | { readonly status: 'matched'; readonly versionId: string }
  | { readonly status: 'unidentified' | 'unavailable' | 'ambiguous' | 'duplicate'; readonly versionId: null };

export interface MatchCandidate {
  readonly versionId: string;
  readonly recording: RecordingKey;
  /** False for a version that the show's policy or a blacklist hides. */
  readonly allowed: boolean;
}

export type PlaylistDestination =
  { readonly kind: 'kj' } | { readonly kind: 'singer'; readonly singerId: string; readonly name: string };

export function matchPlaylist(
  songs: readonly { readonly recording: RecordingKey | null }[],
  candidates: readonly MatchCandidate[],
): readonly PlaylistMatch[] {
  // Hidden versions are grouped too, as they count when a recording has several versions.
  const byRecording = Map.groupBy(candidates, (candidate) => candidate.recording);
  // Version ids already given to an earlier song. The set makes the outcome depend on order: the
  // first song gets the version, later ones are duplicates.
  const taken = new Set<string>();
  return songs.map(({ recording }): PlaylistMatch => {
    if (recording === null) return { status: 'unidentified', versionId: null };
    const [candidate, ...others] = byRecording.get(recording) ?? [];
    if (candidate === undefined) return { status: 'unavailable', versionId: null };
    // Must come before the check of `allowed`: with one allowed and one hidden version the answer
    // is still "ambiguous", not a match with the allowed one.
    if (others.length > 0) return { status: 'ambiguous', versionId: null };
    // A hidden version gets the same answer as one that doesn't exist.
    if (!candidate.allowed) return { status: 'unavailable', versionId: null };
    if (taken.has(candidate.versionId)) return { status: 'duplicate', versionId: null };
    taken.add(candidate.versionId);
    return { status: 'matched', versionId: candidate.versionId };
  });
}

export function parsePlaylistDestination(value: unknown): PlaylistDestination | null {
  if (!isRecord(value)) return null;
  // The host's own list takes no further keys: { kind: 'kj', name: 'Party' } is refused, not
  // stripped of its name.
  if (value.kind === 'kj') return hasExactKeys(value, ['kind']) ? { kind: 'kj' } : null;
  const { kind, singerId, name } = value;
  if (kind !== 'singer' || !hasExactKeys(value, ['kind', 'singerId', 'name'])) return null;
  // The limit of 100 applies to the name before it is trimmed.
  if (!isClean(singerId) || !isClean(name) || name.length > 100) return null;
  return { kind, singerId, name: name.trim() };
}

/** For the functions of SQLite a text ends at a NUL. */
function isClean(value: unknown): value is string {
  return shortString(value) && !value.includes('\0');
}
