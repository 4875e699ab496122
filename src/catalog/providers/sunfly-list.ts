/*
 * Rebuilds the whole Sunfly catalog by replaying its feed of changes, page after page, into a map
 * from song id to song. The cursor of one page becomes the `since` of the next request, until a
 * page says that there is no more. Replies are checked field by field, and the first that doesn't
 * fit ends the load with an UnfitList instead of giving half a list. What the map holds at the end
 * is sorted and passed through `listed`.
 */
import type { ProviderCatalogSong } from '../../domain/library/online-songs.ts';
import { ServiceError } from '../../machine/ask-service.ts';
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { isRecord } from '../../shared/record.ts';
import { type LoadedList, listed, UNKNOWN_FACTS, UnfitList } from './listed-song.ts';
import { readCatalogText } from './read-service.ts';

const LARGEST_PAGE = 4 * 1024 * 1024;
const SONGS_IN_A_PAGE = 500;
const MOST_PAGES = 256;
const MOST_SONGS = 100_000;
const MOST_LETTERS = 16 * 1024 * 1024;

type Song = Pick<ProviderCatalogSong, 'id' | 'title' | 'artist'>;

interface Change {
  readonly id: string;
  /** Null: it was taken out. */
  readonly song: Song | null;
}

interface ChangesPage {
  readonly changes: readonly Change[];
  readonly cursor: string;
  readonly hasMore: boolean;
}

/** Sunfly's own catalog, as it has become by all of its changes. */
export async function loadSunflyList(origin: string, accessKey: string): Promise<LoadedList> {
  const songs = new Map<string, Song>();
  const cursors = new Set<string>();
  let cursor: string | null = null;
  let letters = 0;
  for (let hasMore = true; hasMore; ) {
    // One cursor is added per page read, so the size counts the pages. The check stands before the
    // request: a 257th page is never asked for.
    if (cursors.size === MOST_PAGES) throw new UnfitList('A list without an end.');
    const page: ChangesPage = await readChanges(origin, accessKey, cursor);
    // The order of changes matters: a later one for the same id replaces or removes what an
    // earlier one set. Taking out an id that isn't there does nothing.
    for (const { id, song } of page.changes) {
      if (song) songs.set(id, song);
      else songs.delete(id);
      // Letters are added for replaced and later removed songs, too, and never subtracted, so this
      // limits the whole feed and not just what is left of it.
      letters += song ? song.title.length + (song.artist?.length ?? 0) : 0;
    }
    if (songs.size > MOST_SONGS || letters > MOST_LETTERS) throw new UnfitList('More songs than there can be.');
    // A known cursor matters only if another request would follow. The last page may repeat one.
    if (page.hasMore && cursors.has(page.cursor)) throw new UnfitList('A list that turns in a circle.');
    cursors.add(page.cursor);
    ({ cursor, hasMore } = page);
  }
  const order = new Intl.Collator('en');
  const keyOf = ({ title, artist, id }: Song) => [title, artist ?? '', id];
  // Compares by title, then artist, then id: the first result other than 0 is carried through. Ids
  // are unique, so two songs never tie. They compare as text, "10" before "9".
  const byName = (one: Song, other: Song) =>
    keyOf(one).reduce((found, key, place) => found || order.compare(key, keyOf(other)[place] ?? ''), 0);
  return [...songs.values()].sort(byName).map((song) => listed({ ...UNKNOWN_FACTS, provider: 'sunfly', ...song }));
}

async function readChanges(origin: string, accessKey: string, since: string | null): Promise<ChangesPage> {
  const query = new URLSearchParams({ limit: String(SONGS_IN_A_PAGE), ...(since && { since }) });
  const text = await readCatalogText({
    address: `${origin}/api/v2/catalogue/changes?${query}`,
    headers: { 'x-sunfly-access-key': accessKey },
    types: ['application/json'],
    largest: LARGEST_PAGE,
    signal: null,
  }).catch((error: unknown) => {
    // Their word for a busy catalog.
    const isRefused = error instanceof ServiceError && error.cause === 403;
    throw isRefused ? new ServiceError('unreachable', error) : error;
  });
  // Nothing of the key comes back to any window.
  if (text.includes(accessKey)) throw new UnfitList('A page that holds a secret.');
  return parseChanges(JSON.parse(text));
}

/**
 * `success` may be missing, but if it is there it must be true. Anything that isn't a record
 * becomes an empty one and fails the same check, and one damaged change refuses its whole page.
 */
export function parseChanges(page: unknown): ChangesPage {
  const { success = true, result } = isRecord(page) ? page : {};
  const { items, nextCursor, hasMore } = isRecord(result) ? result : {};
  const isWhole = success === true && Array.isArray(items) && items.length <= SONGS_IN_A_PAGE;
  if (!isWhole || !isMoment(nextCursor) || typeof hasMore !== 'boolean') throw new UnfitList('A damaged page.');
  return { changes: items.map(changeIn), cursor: nextCursor, hasMore };
}

function changeIn(item: unknown): Change {
  const { id, deleted, updatedAt, artist = null, title = null, type = null, sku = null } = isRecord(item) ? item : {};
  const isWhole =
    Number.isSafeInteger(id) &&
    Number(id) > 0 &&
    typeof deleted === 'boolean' &&
    isMoment(updatedAt) &&
    [artist, title, type, sku].every((text) => text === null || isShortText(text));
  // A change that takes a song out may lack its names. One that keeps it needs both, and an empty
  // text counts as missing.
  if (!isWhole || (!deleted && (!artist || !title))) throw new UnfitList('A damaged change.');
  // Missing names would become the text "null" here, but only for a deleted song, of which nothing
  // but the id is used.
  const song = { id: String(id), title: String(title), artist: String(artist) };
  return { id: song.id, song: deleted ? null : song };
}

function isShortText(value: unknown): boolean {
  return typeof value === 'string' && value.length <= 2048 && !hasControlCharacters(value);
}

/** "2026-12-25T18:00:00Z", also with a fraction of a second, and never the 30th of February. */
function isMoment(value: unknown): value is string {
  const [, seconds, fraction = ''] =
    /^(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d)(?:\.(\d{1,3}))?Z$/.exec(typeof value === 'string' ? value : '') ?? [];
  const time = seconds === undefined ? Number.NaN : Date.parse(`${seconds}Z`);
  if (Number.isNaN(time)) return false;
  // The moment must survive the way to a Date and back. ".5" is padded to "500", as toISOString
  // writes three digits; a day that Date.parse rolls over, February 30 to March 2, comes back as
  // another text.
  return new Date(time + Number(fraction.padEnd(3, '0'))).toISOString() === `${seconds}.${fraction.padEnd(3, '0')}Z`;
}
