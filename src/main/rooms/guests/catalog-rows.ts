import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { songSearchIdentity } from '../../../domain/songs/song-identity.ts';
import { sourceForVersion } from '../../../domain/songs/version-source.ts';
import { remembered } from '../../../shared/remembered.ts';
import { libraryRecordings } from './library-recordings.ts';
import type { CatalogCandidate } from './provider-search.ts';

/** A song of the library, or one that a search has found. */
export type CatalogRow = LibraryVersion | CatalogCandidate;

export interface CatalogRows {
  readonly primary: readonly CatalogRow[];
  /** Videos that are listed, after all others, only as long as nobody else has the song. */
  readonly fallback: readonly CatalogRow[];
}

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

/** One list of the library's songs and of those that a search has found. `candidates`: those that may be shown. */
export function catalogRows(saved: readonly LibraryVersion[], candidates: readonly CatalogCandidate[]): CatalogRows {
  const { songs, videos } = sortedOut(saved);
  if (videos.length === 0 && candidates.length === 0) return { primary: songs, fallback: [] };
  const recordings = new Set(libraryRecordings(saved).keys());
  const found = candidates.filter(({ recording }) => {
    const isNew = !recordings.has(recording);
    recordings.add(recording);
    return isNew;
  });
  const foundSongs = found.filter(({ source }) => source !== 'youtube');
  const savedVideos = withoutSongs(withoutSongs(videos, allSongKeys(songs)), allSongKeys(foundSongs));
  const foundVideos = [songs, foundSongs, savedVideos].reduce<readonly CatalogRow[]>(
    (rest, others) => withoutSongs(rest, allSongKeys(others)),
    found.filter(({ source }) => source === 'youtube'),
  );
  return { primary: [...songs, ...foundSongs], fallback: [...savedVideos, ...foundVideos] };
}

export function withoutSongs(rows: readonly CatalogRow[], keys: ReadonlySet<string>): readonly CatalogRow[] {
  return rows.filter((row) => !songKeysOf(row).some((key) => keys.has(key)));
}

export const allSongKeys = remembered(
  (rows: readonly CatalogRow[]): ReadonlySet<string> => new Set(rows.flatMap(songKeysOf)),
);

const sortedOut = remembered((saved: readonly LibraryVersion[]) => ({
  songs: saved.filter((version) => sourceForVersion(version) !== 'youtube'),
  videos: saved.filter((version) => sourceForVersion(version) === 'youtube'),
}));
