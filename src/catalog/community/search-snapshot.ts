/*
 * Answers one question about a snapshot that is already in memory, a page at a time. Nothing is
 * remembered between pages: the cursor carries a hash of snapshot and wish and the place to go on
 * from, and each page goes through the songs again from the start. The order must therefore be the
 * same each time.
 */
import { createHash } from 'node:crypto';
import { browseKey, type CatalogBrowseFilter } from '../../domain/library/catalog-browse.ts';
import type { DayRange } from '../../domain/library/latest-tracks.ts';
import type { CatalogPage } from '../../domain/library/online-songs.ts';
import { searchTerms } from '../../domain/library/search-text.ts';
import { failedPage } from './failed-page.ts';
import { type SnapshotSong, trackOf } from './snapshot.ts';
import type { SnapshotContent } from './snapshot-database.ts';

const PAGE_SONGS = 50;
const CURSOR = /^local_([a-f\d]{64})_([1-9]\d{0,6})$/;

/** What the songs must have: these words, this artist or brand, or a day of these. */
export type SnapshotWish =
  { readonly words: string } | { readonly browse: CatalogBrowseFilter } | { readonly days: DayRange };

/** `cursor`: null for the first page. */
export function searchSnapshot(
  { songs, digest, lastSuccess }: SnapshotContent,
  wish: SnapshotWish,
  cursor: string | null,
): CatalogPage {
  // Another snapshot has other pages.
  const key = createHash('sha256')
    .update(JSON.stringify([digest, wish]))
    .digest('hex');
  // No cursor takes the defaults, the right key and place 0. One that can't be read gets an empty
  // key, which never matches, so it is refused instead of starting over.
  const [, cursorKey = key, place = '0'] = cursor === null ? [] : (CURSOR.exec(cursor) ?? [null, '']);
  const from = Number(place);
  if (cursorKey !== key) return failedPage('invalid-request');

  const found: SnapshotSong[] = [];
  const videos = new Set<string>();
  for (const song of 'days' in wish ? newestFirst(songs, wish.days) : matching(songs, wish)) {
    // Several producers list the same video.
    if (song.youtubeId !== null && videos.has(song.youtubeId)) continue;
    // Songs of earlier pages are noted too, so a video doesn't come back on a later page.
    if (song.youtubeId !== null) videos.add(song.youtubeId);
    found.push(song);
    // One song more than the page is enough to know that another follows: from 50, it stops at
    // 101.
    if (found.length > from + PAGE_SONGS) break;
  }
  // The place lies beyond the last song.
  if (found.length < from) return failedPage('invalid-request');
  const limited = found.length > from + PAGE_SONGS;
  return {
    status: 'ready',
    tracks: found.slice(from, from + PAGE_SONGS).map(trackOf),
    limited,
    nextCursor: limited ? `local_${key}_${from + PAGE_SONGS}` : null,
    lastSuccess,
  };
}

/**
 * Yields one by one, so that a full page ends the search through the rest.
 */
function* matching(
  songs: readonly SnapshotSong[],
  wish: Exclude<SnapshotWish, { readonly days: DayRange }>,
): Iterable<SnapshotSong> {
  const fits = 'words' in wish ? hasWords(wish.words) : isOf(wish.browse);
  for (const song of songs) if (fits(song)) yield song;
}

function hasWords(words: string): (song: SnapshotSong) => boolean {
  const terms = searchTerms(words);
  // A term may also stand within a longer word. Without terms, every song fits.
  return ({ text }) => terms.every((term) => text.includes(term));
}

function isOf(filter: CatalogBrowseFilter): (song: SnapshotSong) => boolean {
  if ('artist' in filter) {
    const key = browseKey(filter.artist);
    return ({ artistKey }) => artistKey === key;
  }
  const key = browseKey(filter.brand);
  return ({ brand }) => brand.browseKeys.includes(key);
}

function newestFirst(songs: readonly SnapshotSong[], { from, through }: DayRange): readonly SnapshotSong[] {
  // The filter makes a new list, so sorting leaves the snapshot's own order alone. Days compare as
  // text, and songs of the same day stay in the snapshot's order.
  return songs
    .filter(({ youtubeId, day }) => youtubeId !== null && day !== null && day >= from && day <= through)
    .sort((one, other) => ((one.day ?? '') < (other.day ?? '') ? 1 : one.day === other.day ? 0 : -1));
}
