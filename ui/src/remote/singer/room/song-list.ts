import type { GuestCatalogItem, GuestCatalogPage } from '../../../../../src/remote/guest-records.ts';

type Songs = readonly GuestCatalogItem[];

/** What a song is known by: the id of one that was found online changes once it is in the library. */
export function songKey({ id, recordingId }: GuestCatalogItem): string {
  return recordingId ?? id;
}

/** Those that are new stand after the others, for a finger may be on its way to one of them. */
export function withSongs(shown: Songs, answered: Songs): Songs {
  const news = new Map(answered.map((song) => [songKey(song), song]));
  const kept = shown.map((song) => {
    const now = news.get(songKey(song));
    news.delete(songKey(song));
    return now && !isSame(song, now) ? now : song;
  });
  const isUnchanged = news.size === 0 && kept.every((song, place) => song === shown[place]);
  return isUnchanged ? shown : [...kept, ...news.values()];
}

/** After another look at the first pages. `before`: they as they were; `isWhole`: there are no others. */
export function songsAfterLook(shown: Songs, before: Songs, answered: Songs, isWhole: boolean): Songs {
  const keys = new Set(answered.map(songKey));
  const isThere = (song: GuestCatalogItem) => keys.has(songKey(song));
  const lastThere = before.map(isThere).lastIndexOf(true);
  if (lastThere < 0) return withSongs([], answered);
  // What stood at the end of the page may only have moved to the next one.
  const missing = (isWhole ? shown : before.slice(0, lastThere)).filter((song) => !isThere(song));
  const gone = new Set(missing.map(songKey));
  return withSongs(gone.size === 0 ? shown : shown.filter((song) => !gone.has(songKey(song))), answered);
}

/** Also with the same ids. */
export function isSamePage(one: GuestCatalogPage, other: GuestCatalogPage): boolean {
  const isSameSong = (song: GuestCatalogItem, place: number) => {
    const now = other.items[place];
    return now !== undefined && isSame(song, now);
  };
  const isAsLong = one.items.length === other.items.length && one.nextOffset === other.nextOffset;
  return isAsLong && one.items.every(isSameSong);
}

function isSame(one: GuestCatalogItem, other: GuestCatalogItem): boolean {
  const isSameText = one.title === other.title && one.artist === other.artist;
  return isSameText && one.id === other.id && one.source === other.source && one.recordingId === other.recordingId;
}
