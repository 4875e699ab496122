/*
 * Filters, searches and sorts versions of the library without changing the array it is given. Each
 * version must pass the chosen filter and contain every search term; what remains keeps its import
 * order, is reversed, or goes through a chain of comparisons. For those, titles and artists are
 * first turned into numbers, so that sorting compares numbers rather than texts until only ids are
 * left to tell rows apart.
 */
import type { LibraryVersion, Rating } from '../songs/library-version.ts';
import { type FileNames, searchableTexts, searchTerms } from './search-text.ts';
import { compareTexts, createTextOrder } from './text-order.ts';

export type LibraryFilter = 'all' | 'duets' | 'review' | 'missing-artist' | Rating;

export interface LibraryViewOptions {
  /** Finds local songs by the host's own tags too. */
  readonly matchHostTags?: boolean;
}

/**
 * The songs that hold every word of the query, in the order asked for: "import-oldest", "import-newest", or by title or
 * artist ("title-asc", "artist-desc" …). `fileNames` are by version id.
 */
export function libraryView<Version extends LibraryVersion>(
  versions: readonly Version[],
  query: string,
  fileNames: FileNames,
  sort: string,
  filter: LibraryFilter,
  { matchHostTags = false }: LibraryViewOptions = {},
): readonly Version[] {
  const passes = FILTERS[filter];
  const terms = searchTerms(query);
  // Indexed like `versions`, so the filter below can look up a text by its place. Without terms
  // the texts aren't built, and `every` on an empty list holds for each version.
  const texts = terms.length === 0 ? [] : searchableTexts(versions, fileNames, matchHostTags);
  const found = versions.filter((version, place) => {
    if (passes && !passes(version)) return false;
    const text = texts[place] ?? '';
    return terms.every((term) => text.includes(term));
  });
  switch (sort) {
    case 'import-oldest':
      return found;
    case 'import-newest':
      // Reverses in place, which doesn't touch the caller's array because `filter` has made a new
      // one.
      return found.reverse();
    default:
      return sorted(found, sort);
  }
}

const FILTERS: Readonly<Record<LibraryFilter, ((version: LibraryVersion) => boolean) | null>> = {
  all: null,
  duets: ({ isDuet }) => isDuet === true,
  review: ({ metadataAmbiguous }) => metadataAmbiguous === true,
  'missing-artist': ({ artist }) => isBlank(artist),
  clean: ({ rating }) => rating === 'clean',
  explicit: ({ rating }) => rating === 'explicit',
  unrated: ({ rating }) => rating === 'unrated',
  uncertain: ({ rating }) => rating === 'uncertain',
};

const order = createTextOrder();

interface PlacedVersion<Version> {
  readonly version: Version;
  /** Where its title and its artist stand among all texts. */
  readonly title: number;
  readonly artist: number;
}

type Comparison = (one: PlacedVersion<LibraryVersion>, other: PlacedVersion<LibraryVersion>) => number;

const byTitle: Comparison = (one, other) => one.title - other.title;
const byArtist: Comparison = (one, other) => one.artist - other.artist;
const byId: Comparison = (one, other) => compareTexts(one.version.id, other.version.id);
/** In both directions. */
const withoutArtistLast: Comparison = (one, other) =>
  Number(isBlank(one.version.artist)) - Number(isBlank(other.version.artist));

/**
 * The first comparison that isn't 0 decides. Only the title or artist that names the sort is
 * turned round for a descending one, so the later tie-breakers still run upwards. "title-asc" has
 * no entry and uses the fallback in `sorted`, as an unknown name does.
 */
const SORTS: Readonly<Record<string, readonly Comparison[]>> = {
  'title-desc': [(one, other) => byTitle(other, one), byArtist, byId],
  'artist-asc': [withoutArtistLast, byArtist, byTitle, byId],
  'artist-desc': [withoutArtistLast, (one, other) => byArtist(other, one), byTitle, byId],
};

function sorted<Version extends LibraryVersion>(versions: readonly Version[], sort: string): readonly Version[] {
  const comparisons = SORTS[sort] ?? [byTitle, byArtist, byId];
  // Titles and artists are ranked together in one call, so each text has its number before the
  // sort starts.
  const places = order.placesOf(versions.flatMap(({ title, artist }) => [title, artist]));
  const placeOf = (text: string) => places.get(text) ?? 0;
  return versions
    .map((version) => ({ version, title: placeOf(version.title), artist: placeOf(version.artist) }))
    .sort((one, other) => {
      for (const compare of comparisons) {
        const order = compare(one, other);
        if (order !== 0) return order;
      }
      return 0;
    })
    .map(({ version }) => version);
}

const isBlank = (text: string): boolean => text.trim() === '';
