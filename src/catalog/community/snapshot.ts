import { browseKey } from '../../domain/library/catalog-browse.ts';
import { verifiedProducerCatalogNumber } from '../../domain/library/catalog-number.ts';
import { karaokeBrand } from '../../domain/library/karaoke-brands.ts';
import type { CatalogTrack } from '../../domain/library/online-songs.ts';
import { foldSearchText } from '../../domain/library/search-text.ts';
import { isBrandSlug } from '../../domain/songs/streaming-source.ts';
import { isRecord } from '../../shared/record.ts';
import { addedDay, watchedVideo } from './catalog-values.ts';

const MOST_ITEMS = 1_000_000;
const LONGEST_TEXT = 16_384;

/** What the database says of a brand, by the code that the snapshot has for it. */
export interface BrandMapping {
  readonly code: string | null;
  readonly name: string | null;
  readonly slug: string | null;
}

/** The producer's number of a video, and who says so. */
export interface VideoNumber {
  readonly youtubeId: string | null;
  readonly brandSlug: string | null;
  readonly number: string | null;
  readonly evidence: string | null;
}

interface Brand {
  readonly code: string;
  readonly name: string | null;
  readonly slug: string | null;
  /** Any of them finds it. */
  readonly browseKeys: readonly string[];
}

/** A song of the snapshot, and what it is found by. */
export interface SnapshotSong {
  readonly id: number;
  readonly artist: string;
  readonly title: string;
  readonly youtubeId: string | null;
  readonly day: string | null;
  readonly catalogNumber: string | null;
  readonly brand: Brand;
  readonly artistKey: string;
  readonly text: string;
}

interface SnapshotItem {
  readonly Id: number;
  readonly Artist: string;
  readonly Title: string;
  readonly Brand: string;
  readonly Watch: string;
  readonly Created: string | null;
}

/** Throws when anything in it is not as it should be. */
export function readSnapshot(
  text: string,
  mappings: readonly BrandMapping[],
  numbers: readonly VideoNumber[],
): readonly SnapshotSong[] {
  const items = itemsIn(JSON.parse(text));
  const brandOf = brandFinder(mappings);
  const videos = items.map(({ Watch }) => watchedVideo(Watch));
  const numberOf = numberFinder(numbers, videos);
  const artistKeys = new Map<string, string>();
  return items.map(({ Id, Artist, Title, Brand, Created }, place) => {
    const youtubeId = videos[place] ?? null;
    const brand = brandOf(Brand);
    const artistKey = artistKeys.get(Artist) ?? browseKey(Artist);
    artistKeys.set(Artist, artistKey);
    return {
      id: Id,
      artist: Artist,
      title: Title,
      youtubeId,
      day: addedDay(Created),
      catalogNumber: youtubeId && numberOf(youtubeId, brand),
      brand,
      artistKey,
      text: foldSearchText([Artist, Title, brand.name ?? ''].join('\n')),
    };
  });
}

export function trackOf({ id, artist, title, youtubeId, day, catalogNumber, brand }: SnapshotSong): CatalogTrack {
  return {
    id,
    artist,
    title,
    youtubeId,
    brand: brand.name,
    brandCode: brand.code,
    ...(brand.slug !== null && { brandSlug: brand.slug }),
    ...(brand.name !== null && { brandName: brand.name }),
    ...(day !== null && { dateAdded: day }),
    ...(catalogNumber !== null && { catalogNumber }),
  };
}

function itemsIn(snapshot: unknown): readonly SnapshotItem[] {
  const items = isRecord(snapshot) ? snapshot.Items : null;
  const isFit = Array.isArray(items) && items.length > 0 && items.length <= MOST_ITEMS && items.every(isItem);
  if (!isFit) throw new Error('Invalid catalog.');
  return items;
}

function isItem(item: unknown): item is SnapshotItem {
  return (
    isRecord(item) &&
    Number.isSafeInteger(item.Id) &&
    isFilledText(item.Artist) &&
    isFilledText(item.Title) &&
    isFilledText(item.Brand) &&
    isFilledText(item.Watch) &&
    (item.Created === null || isText(item.Created))
  );
}

function isText(value: unknown): value is string {
  return typeof value === 'string' && value.length <= LONGEST_TEXT;
}

function isFilledText(value: unknown): value is string {
  return isText(value) && value !== '';
}

function brandFinder(mappings: readonly BrandMapping[]): (code: string) => Brand {
  const names = new Map(mappings.map(({ code, name }) => [code, name]));
  const slugs = new Map(mappings.filter(({ slug }) => isBrandSlug(slug)).map(({ code, slug }) => [code, slug]));
  const brands = new Map<string, Brand>();
  return (code) => {
    const known = brands.get(code);
    if (known) return known;
    const [name, slug] = [names.get(code) ?? null, slugs.get(code) ?? null];
    const browseKeys = [code, slug, karaokeBrand(name)?.code].flatMap((word) => (word ? browseKey(word) : []));
    const brand = { code, name, slug, browseKeys };
    brands.set(code, brand);
    return brand;
  };
}

/** A video has a number only where nobody can mean another one: one row, one song, one brand. */
function numberFinder(
  numbers: readonly VideoNumber[],
  videos: readonly (string | null)[],
): (youtubeId: string, brand: Brand) => string | null {
  const byVideo = new Map<string | null, VideoNumber | null>();
  for (const row of numbers) byVideo.set(row.youtubeId, byVideo.has(row.youtubeId) ? null : row);
  const seen = new Set<string>();
  for (const video of videos) {
    if (video === null || !byVideo.has(video)) continue;
    if (seen.has(video)) byVideo.set(video, null);
    seen.add(video);
  }
  return (youtubeId, { code, slug }) => {
    const row = byVideo.get(youtubeId);
    return row && slug !== null && row.brandSlug === slug
      ? verifiedProducerCatalogNumber(code, row.number, row.evidence)
      : null;
  };
}
