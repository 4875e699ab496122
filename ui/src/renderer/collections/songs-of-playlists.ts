/*
 * Turns the flat list of playlist entries into songs and counts for each playlist. Entries hold
 * just ids; `resolveSongs` looks these up among the allowed songs and groups what it finds. The
 * derived values name the parts of the host state they are made from, and views read them through
 * `songsOf` and `songCount`.
 */
import type { PlaylistItem } from '../../../../src/domain/library/collections.ts';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';
import { derived } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';
import { allowedLibrary } from '../show/queue.ts';

/**
 * One shared list, so that a playlist without songs gives the same array at each read.
 */
const NONE: readonly never[] = [];

export type SongsByPlaylist = ReadonlyMap<string, readonly LibraryVersion[]>;

/** Only what may be sung now, in the order in which it was added. */
export const songsByPlaylist = derived(
  (state: HostState) => [state.collections.items, allowedLibrary(state)],
  (items, songs) => resolveSongs(items, songs),
);

/** Of the songs whose files lie on this computer. */
export const importedSongs = derived(
  (state: HostState) => [state.collections.imported.items, allowedLibrary(state)],
  (items, songs) =>
    resolveSongs(
      items,
      songs.filter(({ source }) => !source),
    ),
);

/** Songs that may not be sung now count too. */
export const playlistSizes = derived(
  ({ collections }: HostState) => [collections.items],
  (items): ReadonlyMap<string, number> => {
    const sizes = new Map<string, number>();
    // Counts entries without looking up their songs. A playlist without entries is not in the map,
    // so readers must fall back to 0.
    for (const { playlistId } of items) sizes.set(playlistId, (sizes.get(playlistId) ?? 0) + 1);
    return sizes;
  },
);

export const songsOf = (songs: SongsByPlaylist, playlistId: string): readonly LibraryVersion[] =>
  songs.get(playlistId) ?? NONE;

export const songCount = (count: number): string => `${count} ${count === 1 ? 'song' : 'songs'}`;

function resolveSongs(items: readonly PlaylistItem[], songs: readonly LibraryVersion[]): SongsByPlaylist {
  const found = new Map<string, LibraryVersion[]>();
  // Entries (a, 1), (b, 2), (a, 3) give a: 1, 3 and b: 2. A version that isn't among the given
  // songs is skipped, and a playlist left with none gets no key.
  for (const { playlistId, versionId } of items) {
    const song = byId.find(songs, versionId);
    if (!song) continue;
    const others = found.get(playlistId);
    if (others) others.push(song);
    else found.set(playlistId, [song]);
  }
  return found;
}
