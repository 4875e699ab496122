/*
 * Answers searches in online song catalogs from lists that are made once, when the module loads.
 * Community searches filter those lists and page through them with a cursor that is an offset
 * written as text. One `isCut` flag, set from the page's global scope, turns the community and
 * YouTube answers into `unavailable`; sign-in states and provider searches don't look at it. Some
 * answers wait 50 ms, so that a page can be seen loading.
 */
import { communityCatalog } from '../../src/bridges/community-catalog.ts';
import { karaokeProviders, type ProviderAccountStatus } from '../../src/bridges/karaoke-providers.ts';
import { providerCatalogs } from '../../src/bridges/provider-catalogs.ts';
import { youtubeSearch } from '../../src/bridges/youtube-search.ts';
import type {
  CatalogPage,
  CatalogVideo,
  ProviderCatalogStatus,
  YouTubeSearchResult,
} from '../../src/domain/library/online-songs.ts';
import { PROVIDER_CATALOG_IDS, PROVIDER_CATALOG_LABELS } from '../../src/shared/provider-catalogs.ts';
import type { AnsweredBridge } from './answered-bridge.ts';

const SONGS_IN_A_PAGE = 50;

const BRANDS = [
  { brand: 'oddkey', brandSlug: 'oddkey', brandCode: 'ODD', brandName: 'Oddkey' },
  { brand: 'sing-parlour', brandSlug: 'sing-parlour', brandCode: 'SP', brandName: 'Sing Parlour' },
] as const;

/** Three pages of songs with "umbrella" in their titles, every tenth of another brand. */
const SONGS = Array.from({ length: 120 }, (_, index): CatalogVideo => {
  // Padding keeps the ids equally long: index 7 gives `umbrella007`.
  const youtubeId = `umbrella${String(index).padStart(3, '0')}`;
  // Indexes 0, 10, 20 and so on up to 110 get the second brand, which makes 12 songs of 120.
  const brand = BRANDS[index % 10 === 0 ? 1 : 0];
  return { id: youtubeId, youtubeId, title: `Umbrella ${index + 1}`, artist: 'The Unhurried Postmen', ...brand };
});

/** Two pages of songs that came yesterday. */
const LATEST = Array.from({ length: 8 }, (_, index): CatalogVideo => {
  const youtubeId = `yesterday_${index}`;
  // 86,400,000 ms is one day. The first ten characters of the ISO string are the date alone, in
  // UTC.
  const dateAdded = new Date(Date.now() - 86_400_000).toISOString().slice(0, 10);
  return {
    id: youtubeId,
    youtubeId,
    title: `Rain of Yesterday ${index}`,
    artist: 'Pim Orchard',
    dateAdded,
    ...BRANDS[0],
  };
});

const NOT_SIGNED_IN: ProviderAccountStatus = {
  state: 'disconnected',
  persistence: 'memory-only',
  message: null,
  retrySavedSignIn: false,
};

/**
 * Services of the internet. For tests: `cutLine(true)`, and nobody reaches them; `endKaraFunSession()`, and the host has to
 * sign in again.
 */
export function answerCatalogs({ answer, push }: AnsweredBridge): void {
  // Shared by the handlers below, which read it at each call, so a cut works on a page that is
  // already open.
  let isCut = false;
  // The functions are put on the global object because tests reach them from outside this module.
  Object.assign(globalThis, {
    cutLine(cut: boolean) {
      isCut = cut;
    },
    endKaraFunSession() {
      push(karaokeProviders.karaFun.subscribe, { ...NOT_SIGNED_IN, state: 'expired' });
    },
  });

  answer(communityCatalog.searchCommunityCatalog, async (query, cursor, browsed): Promise<CatalogPage> => {
    // The wait comes before the look at `isCut`, so a line that is cut while a search is under way
    // fails that search too.
    await new Promise((resolve) => setTimeout(resolve, 50));
    if (isCut) return { status: 'unavailable', tracks: [], limited: false, lastSuccess: null };
    // When the host browses an artist or a brand, the query is ignored and the match must be
    // exact. Otherwise the query may stand anywhere in title and artist, in upper or lower case.
    const isWanted = ({ title, artist, brandSlug }: CatalogVideo) => {
      if (!browsed) return `${title} ${artist}`.toLowerCase().includes(query.toLowerCase());
      return 'artist' in browsed ? artist === browsed.artist : brandSlug === browsed.brand;
    };
    const found = [...SONGS, ...LATEST].filter(isWanted);
    // "umbrella" finds 120 songs. No cursor gives songs 0 to 49 and cursor "50", then come 50 to
    // 99 and "100", and the last page has 20 songs and a null cursor. Exactly 50 matches give one
    // page, as `limited` needs more than `end`.
    const end = Number(cursor ?? 0) + SONGS_IN_A_PAGE;
    return {
      status: 'ready',
      source: 'shared',
      revision: '7',
      lastSuccess: Date.UTC(2026, 10, 28, 12),
      tracks: found.slice(end - SONGS_IN_A_PAGE, end),
      limited: found.length > end,
      nextCursor: found.length > end ? String(end) : null,
    };
  });
  answer(communityCatalog.getLatestCommunityTracks, async (cursor): Promise<CatalogPage> => {
    await new Promise((resolve) => setTimeout(resolve, 50));
    if (isCut) return { status: 'unavailable', tracks: [], limited: false, lastSuccess: null };
    // The first call gives five of the eight songs and cursor "5"; the second gives the other
    // three. Any cursor at all ends the paging.
    const tracks = LATEST.slice(Number(cursor ?? 0)).slice(0, 5);
    return { status: 'ready', lastSuccess: null, tracks, limited: !cursor, nextCursor: cursor ? null : '5' };
  });
  answer(communityCatalog.getSharedCatalogStatus, () => {
    return isCut
      ? { status: 'unavailable' as const }
      : {
          status: 'ready' as const,
          source: 'remote' as const,
          lastSuccess: null,
          recordCount: 361_204,
          searchableCount: 96_118,
        };
  });
  answer(youtubeSearch.youtubeSearch.cancel, () => {});
  // Only a query with "harbour" in lower case finds the one video; others succeed with an empty
  // list. The query itself serves as search id.
  answer(youtubeSearch.youtubeSearch.search, (query): YouTubeSearchResult => {
    if (isCut) return { status: 'unavailable', searchId: null, songs: [], message: 'YouTube can’t be reached.' };
    const song = { title: 'Harbour Lights', artist: 'The Lanterns', metadataSource: 'video-title' } as const;
    const video = { ...song, videoId: 'harbour_001', durationSeconds: 210, channelName: 'Parlour Karaoke' };
    return { status: 'ok', searchId: query, songs: query.includes('harbour') ? [video] : [], message: '' };
  });
  // This reply stays `disconnected`. The `expired` state reaches the page only as a push.
  answer(karaokeProviders.karaFun.status, () => NOT_SIGNED_IN);
  answer(karaokeProviders.partyTyme.status, () => ({ ...NOT_SIGNED_IN, premium: false }));
  const cards = PROVIDER_CATALOG_IDS.map((provider): ProviderCatalogStatus => {
    const label = PROVIDER_CATALOG_LABELS[provider];
    const message = 'Search only; playback is pending.';
    const isThere = { configured: true, searchAvailable: true, playbackAvailable: false } as const;
    const takesProfile = provider === 'sunfly' || provider === 'stingray';
    return { ...isThere, provider, label, catalogMode: 'public', takesProfile, message };
  });
  answer(providerCatalogs.getProviderCatalogStatus, () => cards);
  let searches = 0;
  answer(providerCatalogs.searchProviderCatalog, async (query) => {
    searches += 1;
    // The number is kept before the wait, because later searches raise `searches` meanwhile.
    const search = searches;
    await new Promise((resolve) => setTimeout(resolve, 50));
    return PROVIDER_CATALOG_IDS.map((provider) => {
      const label = PROVIDER_CATALOG_LABELS[provider];
      const song = {
        provider,
        id: '1',
        title: `Song of ${query}`,
        artist: null,
        durationSeconds: null,
        language: 'English',
      };
      // Only the newest search gets a link. If a second one starts within the 50 ms of the first,
      // the first compares 1 with 2 and answers with null.
      const webUrl = search === searches ? 'https://songs.example/1' : null;
      const found = { ...song, webUrl, playbackAvailable: false } as const;
      return { provider, label, status: 'ok', songs: [found], message: '' };
    });
  });
}
