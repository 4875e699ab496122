/*
 * Reads an already decoded value as a playlist file, or gives null. `parsePlaylistFile` checks the
 * envelope first, then each song through `isSong`, and builds a new object from the checked
 * fields.
 */
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import { shortString } from '../../shared/short-string.ts';
import { isRecordingKey, type RecordingKey } from '../songs/recording-key.ts';

export const MAX_PLAYLIST_ENTRIES = 1000;
/**
 * Counts bytes of the file, which `parsePlaylistFile` can't measure: it gets the decoded value.
 */
export const MAX_PLAYLIST_FILE_BYTES = 1024 * 1024;

export interface PlaylistFileSong {
  readonly title: string;
  readonly artist: string;
  /** Null: no other computer can know which recording it is. */
  readonly recording: RecordingKey | null;
}

/** A playlist on its way to another computer. */
export interface PlaylistFile {
  readonly format: 'qmr-playlist';
  readonly version: 1;
  readonly name: string;
  readonly songs: readonly PlaylistFileSong[];
}

/** Null for everything that isn't exactly such a playlist: nothing is repaired. */
export function parsePlaylistFile(value: unknown): PlaylistFile | null {
  // An additional key is refused just like a missing one, so a new field in the format needs a
  // change here and in what writes it.
  if (!isRecord(value) || !hasExactKeys(value, ['format', 'version', 'name', 'songs'])) return null;
  const { format, version, name, songs } = value;
  if (format !== 'qmr-playlist' || version !== 1 || !Array.isArray(songs)) return null;
  // The length is taken before trimming: 99 letters with a space at both ends make 101 characters
  // and are refused.
  if (!shortString(name) || name.length > 100 || name.includes('\0')) return null;
  // The count comes first, so an overlong list is refused without a look at its songs.
  if (songs.length > MAX_PLAYLIST_ENTRIES || !songs.every(isSong)) return null;
  return {
    format,
    version,
    name: name.trim(),
    songs: songs.map(({ title, artist, recording }) => ({ title, artist, recording })),
  };
}

/**
 * The artist may be an empty string, up to 500 characters are allowed, and `recording` must be
 * present even when it is null.
 */
function isSong(value: unknown): value is PlaylistFileSong {
  if (!isRecord(value) || !hasExactKeys(value, ['title', 'artist', 'recording'])) return false;
  const { title, artist, recording } = value;
  return (
    shortString(title) &&
    !title.includes('\0') &&
    typeof artist === 'string' &&
    artist.length <= 500 &&
    !artist.includes('\0') &&
    (recording === null || isRecordingKey(recording))
  );
}
