import { parseArtistBlacklist, parseSongBlacklist, type SongBlacklistEntry } from './blacklist.ts';
import { normalizeBlacklistIdentity, songKey, songKeys } from './song-identity.ts';

/** What may be asked about: songs of the library and of any catalog, some without an artist. */
export interface BlacklistCandidate {
  readonly artist?: unknown;
  readonly title?: unknown;
  /** Further artists, as catalogs list them. */
  readonly artists?: unknown;
}

export interface SongBlacklistMatcher {
  readonly match: (song: BlacklistCandidate) => 'artist' | 'song' | null;
  readonly isBlocked: (song: BlacklistCandidate) => boolean;
}

export interface BlacklistSettings {
  readonly songBlacklist: readonly SongBlacklistEntry[];
  readonly artistBlacklist: readonly string[];
}

const NOTHING_BLOCKED: SongBlacklistMatcher = Object.freeze({ match: () => null, isBlocked: () => false });

/** The lists of the settings never change in place, so what was built for a pair of them stays good. */
const compiled = new WeakMap<object, WeakMap<object, SongBlacklistMatcher>>();

let latest: { readonly content: string; readonly matcher: SongBlacklistMatcher } | null = null;

/** The same matcher for lists that say the same: whatever was worked out with it stays good. */
export function compileSongBlacklist(lists: BlacklistSettings): SongBlacklistMatcher {
  const artistList = lastingList(lists.artistBlacklist);
  const songList = lastingList(lists.songBlacklist);
  const known = compiled.get(artistList)?.get(songList);
  if (known !== undefined) return known;
  // Settings that are saved or sent anew bring other lists that mostly say the same.
  const content = JSON.stringify([artistList, songList]);
  if (latest?.content !== content) {
    latest = { content, matcher: buildMatcher(parseArtistBlacklist(artistList), parseSongBlacklist(songList)) };
  }
  const { matcher } = latest;
  const ofArtists = compiled.get(artistList) ?? new WeakMap<object, SongBlacklistMatcher>();
  compiled.set(artistList, ofArtists.set(songList, matcher));
  return matcher;
}

const NO_ENTRIES: readonly never[] = [];

/** Callers write a missing list as a new empty one each time. */
function lastingList<Entry>(list: readonly Entry[]): readonly Entry[] {
  return Array.isArray(list) && list.length === 0 ? NO_ENTRIES : list;
}

function buildMatcher(artists: readonly string[], songs: readonly SongBlacklistEntry[]): SongBlacklistMatcher {
  if (artists.length === 0 && songs.length === 0) return NOTHING_BLOCKED;
  const blockedArtists = new Set(artists.map(normalizeBlacklistIdentity));
  const blockedSongs = new Set(songs.map((song) => songKey(song.artist, song.title)));

  const match: SongBlacklistMatcher['match'] = (song) => {
    const artist = typeof song.artist === 'string' ? song.artist : '';
    const title = typeof song.title === 'string' ? song.title : '';
    const keys = songKeys(song, artist, title);
    if (blockedArtists.has(keys.artistKey)) return 'artist';
    if (Array.isArray(song.artists) && song.artists.some(isBlockedArtist)) return 'artist';
    return keys.titleKey !== '' && blockedSongs.has(keys.songKey) ? 'song' : null;
  };
  const isBlockedArtist = (name: unknown) =>
    typeof name === 'string' && blockedArtists.has(normalizeBlacklistIdentity(name));
  return Object.freeze({ match, isBlocked: (song: BlacklistCandidate) => match(song) !== null });
}
