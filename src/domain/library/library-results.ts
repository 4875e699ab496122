/*
 * Builds one list from the library's allowed songs and the recordings of the community catalog.
 * Library songs that match the query go in first, then catalog tracks whose video isn't listed
 * yet, either as an allowed version of the library or as a new unrated row. The set of listed
 * video ids, shared by both passes, keeps a video from showing twice, and the sort comes last,
 * over the joined list. Facts drawn from a catalog track are laid over the row that stands for its
 * video.
 */
import { isWholeText } from '../../shared/control-characters.ts';
import { ids } from '../show/keyed-lists.ts';
import type { ShowState } from '../show/state.ts';
import type { LibraryVersion } from '../songs/library-version.ts';
import { isBrandSlug, isYouTubeId } from '../songs/streaming-source.ts';
import { parseProducerCatalogNumber } from './catalog-number.ts';
import { type LibraryFilter, libraryView } from './library-view.ts';
import type { CatalogRequestTrack, CatalogVideo } from './online-songs.ts';
import type { LibraryResult, SongFacts } from './result-row.ts';
import { libraryDate } from './track-facts.ts';

/**
 * The allowed songs of the library that match, together with the recordings of the community catalog: each recording
 * once, as the library's own entry when it has one.
 */
export function buildLibraryResults(
  { versions, policy }: Pick<ShowState, 'versions' | 'policy'>,
  query: string,
  fileNames: Readonly<Record<string, string>>,
  sort: 'import-oldest' | 'import-newest',
  filter: LibraryFilter,
  catalogTracks: readonly CatalogVideo[],
  allowed: readonly LibraryVersion[],
): readonly LibraryResult[] {
  const facts = new Map(catalogTracks.map((track) => [track.youtubeId, factsOf(track)]));
  const withFacts = (version: LibraryVersion): LibraryResult => {
    const known = facts.get(videoIdOf(version) ?? '');
    return known ? { ...version, ...known } : version;
  };
  const listed = new Set<string>();
  const results: LibraryResult[] = [];
  // Import order here whatever `sort` says, so that of several matching versions of one video the
  // earliest stays.
  for (const version of libraryView(allowed, query, fileNames, 'import-oldest', filter, { matchHostTags: true })) {
    const videoId = videoIdOf(version);
    if (videoId !== null) {
      if (listed.has(videoId)) continue;
      listed.add(videoId);
    }
    results.push(withFacts(version));
  }
  if (catalogTracks.length > 0) {
    // `owned` looks at all versions, `playable` only at the allowed ones. A video that is owned
    // but not allowed is neither playable nor new, so it stays out instead of coming back as a new
    // recording.
    const owned = versionsByVideo(versions, facts);
    const playable = versionsByVideo(allowed, facts);
    // An age limit or a fixed list of versions shuts out recordings that the library doesn't have.
    const hidesNewVideos = policy.ageRestricted || policy.includeVersionIds !== null;
    for (const track of catalogTracks) {
      const { youtubeId } = track;
      if (!isListable(track) || listed.has(youtubeId)) continue;
      const version = playable.get(youtubeId);
      const isNew =
        !owned.has(youtubeId) && !hidesNewVideos && !ids.has(policy.excludeVersionIds, catalogId(youtubeId));
      if (!version && !isNew) continue;
      listed.add(youtubeId);
      results.push(version ? withFacts(version) : newRecording(track, facts.get(youtubeId) ?? {}));
    }
  }
  // The query isn't applied again: catalog tracks were not held against it above, and it could
  // drop them and the owned songs they brought in. The filter is, since new rows haven't passed it
  // yet; being unrated, they fall out under "clean", for instance.
  return libraryView(results, '', {}, sort, filter);
}

const catalogId = (youtubeId: string) => `catalog:youtube:${youtubeId}`;

function videoIdOf({ source }: LibraryVersion): string | null {
  return source?.provider === 'youtube' ? source.videoId : null;
}

/** The first version of each of these videos. Most songs of a large library are none of them. */
function versionsByVideo(
  versions: readonly LibraryVersion[],
  videos: ReadonlyMap<string, unknown>,
): ReadonlyMap<string, LibraryVersion> {
  const found = new Map<string, LibraryVersion>();
  for (const version of versions) {
    const videoId = videoIdOf(version);
    if (videoId !== null && videos.has(videoId) && !found.has(videoId)) found.set(videoId, version);
  }
  return found;
}

function isListable({ youtubeId, title, artist }: CatalogVideo): boolean {
  return isYouTubeId(youtubeId) && isSafeText(title) && title.trim() !== '' && isSafeText(artist);
}

function isSafeText(text: unknown): text is string {
  // Empty text passes, so an artist may be missing, while isListable asks more of a title.
  return text === '' || isWholeText(text, 500);
}

function factsOf(track: CatalogVideo): SongFacts {
  const dateAdded = libraryDate(track.dateAdded);
  const catalogNumber = track.brandSlug ? parseProducerCatalogNumber(track.catalogNumber, track.brandCode) : null;
  const { brandCode } = track;
  const catalogBrandName = brandNameIn(track);
  // Facts that are unknown leave no key at all. With an undefined value instead, spreading them
  // over a version in buildLibraryResults would wipe out what it knows.
  return {
    ...(dateAdded !== null && { dateAdded }),
    ...(catalogNumber !== null && { catalogNumber }),
    ...(brandCode !== undefined && /^[a-z0-9][\w-]{0,19}$/i.test(brandCode) && { catalogBrandCode: brandCode }),
    ...(catalogBrandName !== null && { catalogBrandName }),
  };
}

function brandNameIn({ brandName, brand, brandSlug, brandCode }: CatalogVideo): string | null {
  if (isSafeText(brandName) && brandName.trim() !== '' && !/[/\\]/.test(brandName)) return brandName;
  // A `brand` that merely repeats the slug or the code is no name to show.
  const isOwnName = isSafeText(brand) && brand.trim() !== '' && brand !== brandSlug && brand !== brandCode;
  return isOwnName ? brand : null;
}

function newRecording(video: CatalogVideo, facts: SongFacts): LibraryResult {
  const { youtubeId, title, artist, brandSlug } = video;
  return {
    id: catalogId(youtubeId),
    title,
    artist,
    rating: 'unrated',
    source: { provider: 'youtube', videoId: youtubeId, ...(isBrandSlug(brandSlug) && { brandSlug }) },
    catalogTrack: requestTrackOf(video, facts),
    ...facts,
  };
}

/** What the library takes in of it. */
export function requestTrackOf(video: CatalogVideo, facts: SongFacts = factsOf(video)): CatalogRequestTrack {
  const { youtubeId, title, artist, brandSlug } = video;
  const { dateAdded, catalogBrandCode, catalogBrandName } = facts;
  return {
    youtubeId,
    title,
    artist,
    ...(catalogBrandCode !== undefined && { brandCode: catalogBrandCode }),
    ...(catalogBrandName !== undefined && { brandName: catalogBrandName }),
    ...(dateAdded !== undefined && { dateAdded }),
    ...(isBrandSlug(brandSlug) && { brandSlug }),
  };
}
