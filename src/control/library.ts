/*
 * Turns the query parameters of a request into a checked search of the song library, and gives the
 * shape of the page that answers it. The parser judges all parameters together, so one wrong value
 * refuses the whole query with a single message.
 */
import type { Rating } from '../domain/songs/library-version.ts';
import type { VersionSourceId } from '../domain/songs/version-source.ts';
import { validCatalogQuery } from '../remote/guest-text.ts';
import { ControlError } from './protocol.ts';

/**
 * The refusal in parseControlLibraryQuery spells this number out, so both change together.
 */
const MOST_LIBRARY_ITEMS = 100;

export interface ControlLibraryQuery {
  /** Empty: every song. */
  readonly text: string;
  /** Of the page before; null: the first page. */
  readonly cursor: string | null;
  readonly limit: number;
}

export interface ControlLibraryPage {
  readonly revision: number;
  /** Of all songs that were found. */
  readonly count: number;
  /** Null: this is the last page. */
  readonly nextCursor: string | null;
  readonly items: readonly ControlLibraryItem[];
}

export interface ControlLibraryItem {
  readonly id: string;
  readonly artist: string;
  readonly title: string;
  readonly rating: Rating;
  readonly source: VersionSourceId;
}

/** From the address of a request. */
export function parseControlLibraryQuery(parameters: URLSearchParams): ControlLibraryQuery {
  // A repeated name is listed twice here, while get would quietly take the first value: 'q=a&q=b'
  // gives two names but a set of one.
  const names = [...parameters.keys()];
  const areKnown = names.every((name) => ['q', 'cursor', 'limit'].includes(name));
  const text = parameters.get('q') ?? '';
  const cursor = parameters.get('cursor');
  // Only a missing limit becomes 50. 'limit=' gives an empty text, which the pattern below
  // refuses.
  const limit = parameters.get('limit') ?? '50';
  const isGood =
    areKnown &&
    new Set(names).size === names.length &&
    validCatalogQuery(text) &&
    (cursor === null || /^[A-Za-z0-9_-]{1,128}$/.test(cursor)) &&
    /^[1-9]\d{0,2}$/.test(limit) &&
    Number(limit) <= MOST_LIBRARY_ITEMS;
  if (isGood) return { text, cursor, limit: Number(limit) };
  throw new ControlError('invalid-request', 'Provide one search query, optional cursor, and a limit from 1 to 100.');
}
