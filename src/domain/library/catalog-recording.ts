/*
 * Checks whether an unknown value is a well-formed request for a catalog recording, and builds a
 * library version from an accepted one. catalogRecording does no checks of its own beyond trimming
 * title and artist, so a value from outside has to pass isCatalogRequestTrack first. Where the
 * track was found decides what becomes of its date and whether the brand's code and name are kept.
 */
import { hasOnlyKeys, isRecord } from '../../shared/record.ts';
import { isLine, isName } from '../settings/admissible.ts';
import type { CapturedMetadataField, LibraryVersion } from '../songs/library-version.ts';
import { isBrandSlug, isYouTubeId } from '../songs/streaming-source.ts';
import type { CatalogRequestTrack } from './online-songs.ts';
import { validTrackDate } from './track-facts.ts';

/**
 * A letter or digit, then at most 19 more letters, digits, underscores or hyphens: "KV" fits,
 * "-KV" doesn't.
 */
const BRAND_CODE = /^[a-z\d][\w-]{0,19}$/i;
const isTitle = isName(500);
const isArtist = isLine(500);

/** Exactly the facts by which a catalog's recording is asked for. */
export function isCatalogRequestTrack(value: unknown): value is CatalogRequestTrack {
  if (!isRecord(value)) return false;
  const { youtubeId, title, artist, brandSlug, brandCode, brandName, dateAdded } = value;
  return (
    hasOnlyKeys(value, ['youtubeId', 'title', 'artist', 'brandSlug', 'brandCode', 'brandName', 'dateAdded']) &&
    isYouTubeId(youtubeId) &&
    isTitle(title) &&
    isArtist(artist) &&
    (brandSlug === undefined || isBrandSlug(brandSlug)) &&
    (brandCode === undefined || (typeof brandCode === 'string' && BRAND_CODE.test(brandCode))) &&
    (brandName === undefined || (isTitle(brandName) && !/[/\\]/.test(brandName))) &&
    validTrackDate(dateAdded)
  );
}

/** What becomes of it in the library. A search on YouTube knows when a video was published, and nothing of its brand. */
export function catalogRecording(
  { youtubeId: videoId, title, artist, brandSlug, brandCode, brandName, dateAdded }: CatalogRequestTrack,
  id: string,
  foundIn: 'karaokenerds' | 'youtube',
): LibraryVersion {
  const version = {
    id,
    title: title.trim(),
    artist: artist.trim(),
    rating: 'unrated',
    source: { provider: 'youtube', videoId, ...(brandSlug !== undefined && { brandSlug }) },
  } as const;
  // A YouTube find ends here: its date is a release date, and brandCode and brandName are dropped
  // even if given. A brandSlug stays, as it is already in the source.
  if (foundIn === 'youtube') return { ...version, ...(dateAdded !== undefined && { releaseDate: dateAdded }) };
  const fields: readonly CapturedMetadataField[] = [
    ...(brandName === undefined ? [] : [{ name: 'Brand', value: brandName }]),
    ...(dateAdded === undefined ? [] : [{ name: 'Date Added', value: dateAdded }]),
  ];
  // Facts that are undefined leave no key behind, and with neither brand name nor date there is no
  // metadataFields at all, not an empty list.
  return {
    ...version,
    discoveryOrigin: 'karaokenerds',
    ...(brandCode !== undefined && { djCode: brandCode }),
    ...(fields.length > 0 && { metadataFields: fields }),
  };
}
