/*
 * Checks decoded JSON from the catalog service and turns it into typed pages and summaries, with
 * null for what doesn't fit. Tables such as AGE and SONG hold one reader for each member, and
 * readFields applies them to a value. parseSharedPage joins two such readings, since the age of a
 * page lies under `metadata`, while parseSharedSummary finds age and counts side by side. One bad
 * song makes the whole page null, but an unusable catalog number is just left out.
 */
import { parseProducerCatalogNumber } from '../../domain/library/catalog-number.ts';
import { validTrackDate } from '../../domain/library/track-facts.ts';
import { isYouTubeId } from '../../domain/songs/streaming-source.ts';
import { isWholeText } from '../../shared/control-characters.ts';
import { type FieldsOf, fieldThat, type ReadField, readFields } from '../../shared/read-fields.ts';
import { isRecord } from '../../shared/record.ts';

/** When the service itself last heard of the catalog. */
interface CatalogAge {
  readonly revision: string | null;
  /** Epoch milliseconds. */
  readonly lastSuccess: number | null;
  readonly lastAttempt: number | null;
}

export interface SharedPage extends CatalogAge {
  readonly items: readonly SharedSong[];
  readonly nextCursor: string | null;
}

export interface SharedSummary extends CatalogAge {
  readonly recordCount: number;
  /** Of them can be searched. */
  readonly searchableCount: number;
}

export interface SharedSong {
  readonly artist: string;
  readonly title: string;
  /** Empty: the service knows no brand. */
  readonly brandSlug: string;
  readonly brandCode?: string;
  readonly brandName?: string;
  readonly dateAdded?: string;
  readonly youtubeId: string;
  readonly uploadDate: string | null;
  readonly publicationDate?: string;
  readonly catalogNumber?: string;
}

export const SONGS_IN_A_PAGE = 50;
/** For whoever looks through whole brands. */
export const SONGS_IN_A_LARGE_PAGE = 100;

export function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0;
}

/** Part of a path at the service. */
function isSlug(value: unknown): value is string {
  // The excluded characters and the names "." and ".." would change which path is addressed: "a/b"
  // would become two parts.
  return isWholeText(value, 200) && value !== '.' && value !== '..' && !/[/\\?#%]/.test(value);
}

const text = (longest: number) => fieldThat((value): value is string => isWholeText(value, longest));
const day = fieldThat((value): value is string => typeof value === 'string' && validTrackDate(value));
const count = fieldThat(isCount);
/**
 * Null passes as a proper value, while a reader's undefined means failure. A missing member
 * therefore still fails: `uploadDate` may be null, but it has to be there.
 */
const orNull =
  <Value>(read: ReadField<Value>): ReadField<Value | null> =>
  (value) =>
    value === null ? null : read(value);

const AGE: FieldsOf<CatalogAge> = {
  revision: orNull(fieldThat((value): value is string => typeof value === 'string' && /^\d{1,64}$/.test(value))),
  lastSuccess: orNull(count),
  lastAttempt: orNull(count),
};

/**
 * The catalog number isn't in this table, because reading it takes the brand's code as well;
 * readSong adds it afterwards.
 */
const SONG: FieldsOf<Omit<SharedSong, 'catalogNumber'>> = {
  artist: text(500),
  title: text(500),
  brandSlug: fieldThat((value): value is string => value === '' || isSlug(value)),
  brandCode: { optional: text(200) },
  brandName: { optional: text(200) },
  dateAdded: { optional: day },
  youtubeId: fieldThat(isYouTubeId),
  uploadDate: orNull(day),
  publicationDate: { optional: day },
};

const pageOf = (most: number): FieldsOf<Pick<SharedPage, 'items' | 'nextCursor'>> => ({
  items(value) {
    if (!Array.isArray(value) || value.length > most) return undefined;
    // Bad songs are filtered out only to be counted: if 49 of 50 remain, the lengths differ and
    // the page is refused.
    const songs = value.map(readSong).filter((song) => song !== null);
    return songs.length === value.length ? songs : undefined;
  },
  nextCursor: orNull(fieldThat((value): value is string => typeof value === 'string' && /^[\w-]{1,512}$/.test(value))),
});

function readSong(value: unknown): SharedSong | null {
  const song = readFields(value, SONG);
  // Without a brand slug the song goes back as it is, and a catalog number in the reply is
  // ignored.
  if (!song || !isRecord(value) || song.brandSlug === '') return song;
  // A number that isn't the brand's says nothing, and spoils nothing.
  const catalogNumber = parseProducerCatalogNumber(value.catalogNumber, song.brandCode);
  return catalogNumber === null ? song : { ...song, catalogNumber };
}

/** `most`: songs that were asked for. Null: one thing in it isn't as it should be. */
export function parseSharedPage(value: unknown, most: number): SharedPage | null {
  const page = readFields(value, pageOf(most));
  // The default stands in for missing metadata only; a null there goes to readFields unchanged.
  const { metadata = { revision: null, lastSuccess: null, lastAttempt: null } } = isRecord(value) ? value : {};
  const age = readFields(metadata, AGE);
  return page && age && { ...page, ...age };
}

export function parseSharedSummary(value: unknown): SharedSummary | null {
  const summary = readFields<SharedSummary>(value, { ...AGE, recordCount: count, searchableCount: count });
  // 7 searchable out of 5 records contradicts itself, so such a summary is refused; equal counts
  // are fine.
  return summary && summary.searchableCount <= summary.recordCount ? summary : null;
}
