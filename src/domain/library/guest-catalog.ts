import type { Settings } from '../settings/settings.ts';
import { visibleVersions } from '../show/allowed-versions.ts';
import type { ShowState } from '../show/state.ts';
import type { LibraryVersion } from '../songs/library-version.ts';
import { sourceForVersion, sourceIsVisible, type VersionSourceId } from '../songs/version-source.ts';

interface GuestCatalog {
  /** The sources that the host shows and the room offers. */
  readonly sources: string;
  readonly songs: readonly LibraryVersion[];
  readonly texts: readonly string[];
  /** By the words that were looked for, the latest last. */
  readonly found: Map<string, readonly LibraryVersion[]>;
}

const MOST_SEARCHES = 100;

/** By the list of the songs that the show allows. */
const catalogs = new WeakMap<readonly LibraryVersion[], GuestCatalog>();

/**
 * The songs of the library that guests may ask for, in its order. `query`: words that each have to stand in artist or
 * title; `sources`: those that the room offers, null for all. Phones ask all the time, mostly for the same again.
 */
export function catalogVersions(
  state: Pick<ShowState, 'versions' | 'policy'>,
  query: string,
  settings: Settings,
  sources: ReadonlySet<VersionSourceId> | null,
): readonly LibraryVersion[] {
  const { songs, texts, found } = guestCatalog(state, settings, sources);
  const terms = termsOf(query);
  if (terms.length === 0) return songs;
  const key = terms.join(' ');
  const matching = found.get(key) ?? songs.filter((_, place) => hasTerms(texts[place] ?? '', terms));
  found.delete(key);
  found.set(key, matching);
  const [oldest] = found.keys();
  if (found.size > MOST_SEARCHES && oldest !== undefined) found.delete(oldest);
  return matching;
}

export function matchesCatalogQuery(song: Pick<LibraryVersion, 'artist' | 'title'>, query: string): boolean {
  return hasTerms(textOf(song), termsOf(query));
}

function guestCatalog(
  state: Pick<ShowState, 'versions' | 'policy'>,
  settings: Settings,
  offered: ReadonlySet<VersionSourceId> | null,
): GuestCatalog {
  const allowed = visibleVersions(state, settings);
  const visibility = settings.sourceVisibility;
  const sources = JSON.stringify([visibility, offered && [...offered].sort()]);
  const known = catalogs.get(allowed);
  if (known?.sources === sources) return known;
  const songs = allowed.filter(
    (version) => sourceIsVisible(version, visibility) && (offered?.has(sourceForVersion(version)) ?? true),
  );
  const catalog = { sources, songs, texts: songs.map(textOf), found: new Map() };
  catalogs.set(allowed, catalog);
  return catalog;
}

function textOf({ artist, title }: Pick<LibraryVersion, 'artist' | 'title'>): string {
  return `${artist} ${title}`.toLowerCase();
}

function termsOf(query: string): readonly string[] {
  return query
    .toLowerCase()
    .split(/\s+/)
    .filter((term) => term !== '');
}

function hasTerms(text: string, terms: readonly string[]): boolean {
  return terms.every((term) => text.includes(term));
}
