import type { Settings } from '../../../domain/settings/settings.ts';
import { visibleVersions } from '../../../domain/show/allowed-versions.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { sourceForVersion, sourceIsVisible, type VersionSourceId } from '../../../domain/songs/version-source.ts';
import { isWireId } from '../../../remote/credentials.ts';
import { isGuestName, isGuestText, MAX_GUEST_TEXT } from '../../../remote/guest-text.ts';
import { dropOldest } from './drop-oldest.ts';

interface SearchableSongs {
  readonly songs: readonly LibraryVersion[];
  readonly texts: readonly string[];
  /** By the words that were looked for, the latest last. */
  readonly found: Map<string, readonly LibraryVersion[]>;
}

/** More than a room has guests: each phone repeats the search that stands in its field. */
const MOST_SEARCHES = 250;

/** By the list of the songs that the show allows, and by the sources that the host shows and the room offers. */
const remembered = new WeakMap<readonly LibraryVersion[], Map<string, SearchableSongs>>();

/** What a song is found by. Null: phones would refuse the whole page that it stands on. */
const texts = new WeakMap<LibraryVersion, string | null>();

/**
 * The songs of the library that guests may ask for, in its order. `query`: words that each have to stand in artist or
 * title; `sources`: those that the room offers, null for all. The same list for as long as nothing changes that it hangs
 * on: phones ask all the time, mostly for the same again.
 */
export function catalogVersions(
  state: Pick<ShowState, 'versions' | 'policy'>,
  query: string,
  settings: Settings,
  sources: readonly VersionSourceId[] | null,
): readonly LibraryVersion[] {
  const { songs, texts, found } = searchableSongs(state, settings, sources);
  const terms = query
    .toLowerCase()
    .split(/\s+/)
    .filter((term) => term !== '');
  if (terms.length === 0) return songs;
  const key = terms.join(' ');
  const matching = found.get(key) ?? songs.filter((_, place) => terms.every((term) => texts[place]?.includes(term)));
  found.delete(key);
  found.set(key, matching);
  dropOldest(found, MOST_SEARCHES);
  return matching;
}

function searchableSongs(
  state: Pick<ShowState, 'versions' | 'policy'>,
  settings: Settings,
  offered: readonly VersionSourceId[] | null,
): SearchableSongs {
  const allowed = visibleVersions(state, settings);
  const { sourceVisibility } = settings;
  const sources = JSON.stringify([sourceVisibility, offered]);
  const ofAllowed = remembered.get(allowed) ?? new Map<string, SearchableSongs>();
  remembered.set(allowed, ofAllowed);
  const known = ofAllowed.get(sources);
  if (known) return known;
  const searchable = { songs: [] as LibraryVersion[], texts: [] as string[], found: new Map() };
  for (const version of allowed) {
    if (!sourceIsVisible(version, sourceVisibility)) continue;
    if (offered && !offered.includes(sourceForVersion(version))) continue;
    const text = textOf(version);
    if (text === null) continue;
    searchable.songs.push(version);
    searchable.texts.push(text);
  }
  ofAllowed.set(sources, searchable);
  return searchable;
}

function textOf(version: LibraryVersion): string | null {
  const known = texts.get(version);
  if (known !== undefined) return known;
  const { id, artist, title } = version;
  const isFit = isWireId(id) && isGuestName(title, MAX_GUEST_TEXT) && isGuestText(artist, MAX_GUEST_TEXT);
  const text = isFit ? `${artist} ${title}`.toLowerCase() : null;
  texts.set(version, text);
  return text;
}
