/*
 * Gives guests one view of several song sources, each behind the same three questions: whether it
 * is there, which generation it has, and what it finds. Results are cut down to the fields a
 * guest's track needs. The Karaoke Nerds catalog goes its own way, through a paged search with a
 * cursor, and the library itself finds nothing here.
 */
import { ratingOf } from '../../domain/library/found-rows.ts';
import type { CatalogTrack, KaraFunSong, PartyTymeSong, YouTubeSong } from '../../domain/library/online-songs.ts';
import { isBrandSlug } from '../../domain/songs/streaming-source.ts';
import type { VersionSourceId } from '../../domain/songs/version-source.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { GuestProviderCatalog, GuestProviderTrack } from '../rooms/guests/guest-providers.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';

interface GuestSource {
  /** The host can bring its songs. */
  isThere(): boolean;
  generation(): string;
  search(query: string, signal: AbortSignal): Promise<readonly GuestProviderTrack[]>;
}

/** What guests find beside the host's library: the same as he does. */
export function createGuestSources(
  running: Running,
  services: Uses<'communityCatalog' | 'karaokeProviders' | 'youtubeSearch'>,
): GuestProviderCatalog {
  // Asked for at each call and not kept, so that a service replaced later is the one used.
  const partyTyme = () => services.karaokeProviders.partyTyme;
  const karaFun = () => services.karaokeProviders.karaFun;
  /** In the order in which their songs are listed. */
  const sources: Readonly<Record<VersionSourceId, GuestSource>> = {
    local: {
      isThere: () => true,
      // Has no search of its own to count, so it goes by the revision of the visible sources.
      generation: () => String(running.sourceVisibilityRevision),
      search: async () => [],
    },
    karaokenerds: {
      isThere: () => true,
      generation: () => services.communityCatalog.basis,
      // It is read page by page.
      search: async () => [],
    },
    karafun: {
      isThere: () => karaFun().account.signIn !== null,
      generation: () => karaFun().search.generation,
      search: async (query, signal) => (await karaFun().search.songsForGuests(query, signal)).map(guestKaraFunSong),
    },
    partytyme: {
      isThere: () => partyTyme().account.status.premium,
      generation: () => partyTyme().search.generation,
      search: async (query, signal) => (await partyTyme().search.songsForGuests(query, signal)).map(guestSong),
    },
    youtube: {
      isThere: () => true,
      generation: () => services.youtubeSearch.generation,
      search: async (query, signal) => (await services.youtubeSearch.songsForGuests(query, signal)).map(guestVideo),
    },
  };
  // Text keys keep the order in which they were written, so moving an entry above changes the
  // order of the sources.
  const ids = Object.keys(sources) as readonly VersionSourceId[];
  return {
    // Only this list heeds the host's settings; the generation and the search of a source answer
    // even when it is hidden.
    sources: () => ids.filter((id) => running.settings.sourceVisibility[id] && sources[id].isThere()),
    generation: (id) => sources[id].generation(),
    search: (id, query, signal) => sources[id].search(query, signal),
    async pageKaraokeNerds(query, cursor) {
      const {
        status,
        tracks,
        nextCursor = null,
      } = await services.communityCatalog.search(query, null, cursor, 'guest');
      // Where there is no catalog, nothing is missing from it.
      if (status === 'missing' || status === 'uninitialized') return { tracks: [], nextCursor: null };
      // Null tells the caller that the request itself was bad, unlike an empty page. Any other
      // status that isn't ready is thrown as a Refusal.
      if (status === 'invalid-request') return null;
      if (status !== 'ready') throw new Refusal('Karaoke Nerds search is unavailable.');
      // Rows without a video are dropped after paging, so a page can be short or even empty while
      // its cursor still leads on to more.
      return { tracks: tracks.flatMap(guestTrack), nextCursor };
    },
  };
}

function guestVideo({ title, artist, videoId, metadataSource }: YouTubeSong): GuestProviderTrack {
  const source = { provider: 'youtube', videoId } as const;
  // Where artist and title were only read from the video's title, they may be the wrong way round.
  const reverseTitleGuess = metadataSource === 'video-title';
  return { title, artist: artist ?? '', rating: 'unrated', reverseTitleGuess, source };
}

function guestKaraFunSong({ title, artist, explicit, catalog, songId }: KaraFunSong): GuestProviderTrack {
  return { title, artist, rating: ratingOf(explicit), source: { provider: 'karafun', catalog, songId } };
}

function guestSong({ title, artist, videoId }: PartyTymeSong): GuestProviderTrack {
  return { title, artist, rating: 'unrated', source: { provider: 'partytyme', catalog: 'consumer', videoId } };
}

/**
 * An empty list in place of a track lets flatMap leave the row out.
 */
function guestTrack({ title, artist, youtubeId, brandSlug }: CatalogTrack): readonly GuestProviderTrack[] {
  if (youtubeId === null) return [];
  // A slug that doesn't pass the test is left out altogether: spreading false adds no key, and the
  // track stays usable without its brand.
  const source = { provider: 'youtube', videoId: youtubeId, ...(isBrandSlug(brandSlug) && { brandSlug }) } as const;
  return [{ title, artist, rating: 'unrated', discoveryOrigin: 'karaokenerds', source }];
}
