import { byId } from '../../../domain/show/keyed-lists.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { type RecordingKey, recordingKeyFor } from '../../../domain/songs/recording-key.ts';
import { songSearchIdentity } from '../../../domain/songs/song-identity.ts';
import { sourceForVersion } from '../../../domain/songs/version-source.ts';
import { remembered } from '../../../shared/remembered.ts';
import { libraryRecordings } from './library-recordings.ts';
import type { CatalogCandidate } from './provider-search.ts';

/** A song of the library, or one that a search has found. */
export type CatalogRow = LibraryVersion | CatalogCandidate;

export function isCandidate(row: CatalogRow): row is CatalogCandidate {
  return 'track' in row;
}

/** What a song may be called. Nothing without an artist or a title: it is like no other. */
const songKeysOf = remembered((row: CatalogRow): readonly string[] => {
  const { artist, title } = isCandidate(row) ? row.track : row;
  const keys = [songSearchIdentity(artist, title)];
  if (isCandidate(row) && row.track.reverseTitleGuess === true) keys.push(songSearchIdentity(title, artist));
  return keys.filter((key) => key !== null);
});

export interface CatalogRows {
  /** So many of the songs the guest sees already. Videos may be among these. */
  readonly kept: number;
  readonly songs: readonly CatalogRow[];
  /** Only where nobody else has the song. They come last, also after songs that are still to be found. */
  readonly videos: readonly CatalogRow[];
}

/**
 * The library's songs and those that a search has found. `candidates`: those that may be shown. `shown`: what the guest
 * sees already. It stays where it is, and all others stand after it.
 */
export function catalogRows(
  saved: readonly LibraryVersion[],
  candidates: readonly CatalogCandidate[],
  shown: readonly CatalogRow[],
  most: number,
): CatalogRows {
  const { songs, videos } = sortedOut(saved);
  if (videos.length === 0 && candidates.length === 0 && shown.length === 0) return { kept: 0, songs, videos };
  const recordings = libraryRecordings(saved);
  const found = new Map<RecordingKey, CatalogCandidate>();
  // What YouTube and another source have found is the other one's.
  for (const candidate of [...candidates.filter(isSong), ...candidates.filter(isVideo)]) {
    const { recording } = candidate;
    if (!recordings.has(recording) && !found.has(recording)) found.set(recording, candidate);
  }
  const asItIsNow = (row: CatalogRow): CatalogRow | readonly never[] => {
    const same = isCandidate(row) ? undefined : byId.find(saved, row.id);
    const recording = isCandidate(row) ? row.recording : recordingKeyFor(row.source, null);
    if (same || recording === null) return same ?? [];
    const version = recordings.get(recording);
    return (version === 'several' ? undefined : version) ?? found.get(recording) ?? [];
  };
  const kept = new Set(shown.flatMap(asItIsNow));
  const isNew = (row: CatalogRow) => !kept.has(row);
  const newSongs = songs.slice(0, most).filter(isNew);
  const newlyFound = [...found.values()].filter(isNew);
  const foundSongs = newlyFound.filter(isSong);
  const first = [...kept, ...newSongs, ...foundSongs];
  if (first.length >= most) return { kept: kept.size, songs: first, videos: [] };
  const others = [allSongKeys(songs), new Set([...kept, ...foundSongs].filter(isSong).flatMap(songKeysOf))];
  const ownVideos = withoutSongs(videos, others);
  const lastVideos = withoutSongs(newlyFound.filter(isVideo), [...others, new Set(ownVideos.flatMap(songKeysOf))]);
  return { kept: kept.size, songs: first, videos: [...ownVideos.filter(isNew), ...lastVideos] };
}

function isVideo(row: CatalogRow): boolean {
  return (isCandidate(row) ? row.source : sourceForVersion(row)) === 'youtube';
}

function isSong(row: CatalogRow): boolean {
  return !isVideo(row);
}

function withoutSongs(rows: readonly CatalogRow[], keys: readonly ReadonlySet<string>[]): readonly CatalogRow[] {
  return rows.filter((row) => !songKeysOf(row).some((key) => keys.some((some) => some.has(key))));
}

const allSongKeys = remembered(
  (songs: readonly LibraryVersion[]): ReadonlySet<string> => new Set(songs.flatMap(songKeysOf)),
);

const sortedOut = remembered((saved: readonly LibraryVersion[]) => ({
  songs: saved.filter(isSong),
  videos: saved.filter(isVideo),
}));
