import { ratingOf } from '../../domain/library/found-rows.ts';
import type { CatalogTrack, KaraFunSong, PartyTymeSong, YouTubeSong } from '../../domain/library/online-songs.ts';
import { isBrandSlug } from '../../domain/songs/streaming-source.ts';
import type { VersionSourceId } from '../../domain/songs/version-source.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { GuestProviderCatalog, GuestProviderTrack } from '../rooms/guests/guest-providers.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';

const OFFERED: readonly VersionSourceId[] = ['local', 'karaokenerds', 'karafun', 'partytyme', 'youtube'];

/** What guests find beside the host's library: the same as he does. */
export function createGuestSources(
  running: Running,
  services: Uses<'communityCatalog' | 'karaokeProviders' | 'youtubeSearch'>,
): GuestProviderCatalog {
  const partyTyme = () => services.karaokeProviders.partyTyme;
  const karaFun = () => services.karaokeProviders.karaFun;
  const isThere = (source: VersionSourceId) => {
    if (source === 'karafun') return karaFun().account.signIn !== null;
    return source !== 'partytyme' || partyTyme().account.status.premium;
  };
  return {
    sources: () => OFFERED.filter((source) => running.settings.sourceVisibility[source] && isThere(source)),
    generation(source) {
      if (source === 'karaokenerds') return services.communityCatalog.basis;
      if (source === 'karafun') return karaFun().search.generation;
      if (source === 'partytyme') return partyTyme().search.generation;
      return source === 'youtube' ? services.youtubeSearch.generation : String(running.sourceVisibilityRevision);
    },
    async search(source, query, signal) {
      if (source === 'karafun') return (await karaFun().search.songsForGuests(query, signal)).map(guestKaraFunSong);
      if (source === 'partytyme') return (await partyTyme().search.songsForGuests(query, signal)).map(guestSong);
      if (source !== 'youtube') return [];
      return (await services.youtubeSearch.songsForGuests(query, signal)).map(guestVideo);
    },
    async pageKaraokeNerds(query, cursor) {
      const {
        status,
        tracks,
        nextCursor = null,
      } = await services.communityCatalog.search(query, null, cursor, 'guest');
      // Where there is no catalog, nothing is missing from it.
      if (status === 'missing' || status === 'uninitialized') return { tracks: [], nextCursor: null };
      if (status === 'invalid-request') return null;
      if (status !== 'ready') throw new Refusal('Karaoke Nerds search is unavailable.');
      return { tracks: tracks.flatMap(guestTrack), nextCursor };
    },
  };
}

function guestVideo({ title, artist, videoId, metadataSource }: YouTubeSong): GuestProviderTrack {
  const source = { provider: 'youtube', videoId } as const;
  const reverseTitleGuess = metadataSource === 'video-title';
  return { title, artist: artist ?? '', rating: 'unrated', reverseTitleGuess, source };
}

function guestKaraFunSong({ title, artist, explicit, catalog, songId }: KaraFunSong): GuestProviderTrack {
  return { title, artist, rating: ratingOf(explicit), source: { provider: 'karafun', catalog, songId } };
}

function guestSong({ title, artist, videoId }: PartyTymeSong): GuestProviderTrack {
  return { title, artist, rating: 'unrated', source: { provider: 'partytyme', catalog: 'consumer', videoId } };
}

function guestTrack({ title, artist, youtubeId, brandSlug }: CatalogTrack): readonly GuestProviderTrack[] {
  if (youtubeId === null) return [];
  const source = { provider: 'youtube', videoId: youtubeId, ...(isBrandSlug(brandSlug) && { brandSlug }) } as const;
  return [{ title, artist, rating: 'unrated', discoveryOrigin: 'karaokenerds', source }];
}
