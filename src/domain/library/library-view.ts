import type { LibraryVersion, Rating } from '../songs/library-version.ts';
import { foldSearchText, searchableText, searchTerms } from './search-text.ts';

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
  fileNames: Readonly<Record<string, unknown>>,
  sort: string,
  filter: LibraryFilter,
  { matchHostTags = false }: LibraryViewOptions = {},
): readonly Version[] {
  const terms = searchTerms(query);
  const holds = (version: Version) => {
    const fileName = fileNames[version.id];
    const text = searchableText(version, typeof fileName === 'string' ? fileName : '');
    const tags = matchHostTags ? tagText(version) : '';
    return terms.every((term) => text.includes(term) || tags.includes(term));
  };
  const found = versions.filter((version) => passes(version, filter) && (terms.length === 0 || holds(version)));
  switch (sort) {
    case 'import-oldest':
      return found;
    case 'import-newest':
      return found.reverse();
    default:
      return found.sort(comparison(sort));
  }
}

function passes(version: LibraryVersion, filter: LibraryFilter): boolean {
  switch (filter) {
    case 'duets':
      return version.isDuet === true;
    case 'review':
      return version.metadataAmbiguous === true;
    case 'missing-artist':
      return isBlank(version.artist);
    case 'clean':
    case 'explicit':
    case 'unrated':
    case 'uncertain':
      return version.rating === filter;
    default:
      return true;
  }
}

function tagText({ source, hostAnnotations }: LibraryVersion): string {
  return source || !hostAnnotations ? '' : foldSearchText(hostAnnotations.tags.join('\n'));
}

const collator = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true });

type Comparison = (one: LibraryVersion, other: LibraryVersion) => number;

const byTitle: Comparison = (one, other) => collator.compare(one.title, other.title);
const byArtist: Comparison = (one, other) => collator.compare(one.artist, other.artist);
const byId: Comparison = (one, other) => collator.compare(one.id, other.id);
/** In both directions. */
const withoutArtistLast: Comparison = (one, other) => Number(isBlank(one.artist)) - Number(isBlank(other.artist));

function comparison(sort: string): Comparison {
  const steps: Readonly<Record<string, readonly Comparison[]>> = {
    'title-desc': [(one, other) => byTitle(other, one), byArtist, byId],
    'artist-asc': [withoutArtistLast, byArtist, byTitle, byId],
    'artist-desc': [withoutArtistLast, (one, other) => byArtist(other, one), byTitle, byId],
  };
  const chosen = steps[sort] ?? [byTitle, byArtist, byId];
  return (one, other) => {
    for (const compare of chosen) {
      const order = compare(one, other);
      if (order !== 0) return order;
    }
    return 0;
  };
}

const isBlank = (text: string): boolean => text.trim() === '';
