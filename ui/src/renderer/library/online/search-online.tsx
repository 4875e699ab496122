/*
 * To add a search: a `useSearch` here, with its answer among the `finds`, and in `DiscoveredResultSelection` the way back
 * to a song that it has found. `npm run check` then names all that lists and queues such songs. It doesn't name
 * - `library-search.ts`: when the search is asked, and whether its songs need an account;
 * - `search-scopes.ts`: what its answer depends on. Also in `findsScope`, or songs that no longer count stay among the
 *   latest tracks;
 * - `search-status.tsx`: what the host reads when it fails.
 */

import { createContext, type ReactNode, useContext, useMemo } from 'react';
import { browseFiltersOf } from '../../../../../src/domain/library/browse-facet.ts';
import {
  isCatalogVideo,
  type KaraFunSong,
  type PartyTymeSong,
  type ProviderCatalogResult,
  type ProviderSearchResult,
  type YouTubeSearchResult,
} from '../../../../../src/domain/library/online-songs.ts';
import { derived } from '../../../components/live-record.ts';
import { useHost, useHostState } from '../../host/host.ts';
import type { HostState } from '../../host/host-state.ts';
import {
  areServicesAsked,
  isCatalogAsked,
  isKaraFunAsked,
  isKaraFunConnected,
  isPartyTymeAsked,
  isPartyTymeConnected,
  isYouTubeAsked,
  wordsSearched,
} from '../library-search.ts';
import type { OnlineFinds } from '../online-finds.ts';
import { catalogScope, karaFunScope, partyTymeScope, servicesScope, youtubeScope } from './search-scopes.ts';
import { type CatalogSearch, useCatalogSearch } from './use-catalog-search.ts';
import { type Search, useSearch } from './use-search.ts';

export interface OnlineSearches {
  /** The Karaoke Nerds catalog. */
  readonly catalog: CatalogSearch;
  readonly services: Search<readonly ProviderCatalogResult[]>;
  readonly karaFun: Search<ProviderSearchResult<KaraFunSong>>;
  readonly partyTyme: Search<ProviderSearchResult<PartyTymeSong>>;
  readonly youtube: Search<YouTubeSearchResult>;
  readonly finds: OnlineFinds;
}

/** Each question starts a program. */
const YOUTUBE_REST_MS = 650;

const OnlineSearchesContext = createContext<OnlineSearches | null>(null);

/**
 * Searches outside the library for what the host looks for in it. Around all views: who comes back from another one finds
 * the songs as he left them.
 */
export function SearchOnline({ children }: { readonly children: ReactNode }) {
  const { bridge } = useHost();
  const catalog = useCatalogSearch(
    { query: useHostState(catalogQuery), enabled: useHostState(isCatalogAsked), scope: useHostState(catalogScope) },
    useHostState(browsedInCatalog),
  );
  const services = useSearch({
    query: useHostState(wordsSearched),
    enabled: useHostState(areServicesAsked),
    // There the host asks the same services, and only the pages of the latest search open.
    paused: useHostState(({ view }) => view === 'sources'),
    scope: useHostState(servicesScope),
    ask: bridge.searchProviderCatalog,
  });
  const karaFun = useSearch({
    query: useHostState(wordsSearched),
    enabled: useHostState(isKaraFunAsked),
    scope: useHostState(karaFunScope),
    ask: bridge.karaFun.search,
  });
  const karaFunConnected = useHostState(isKaraFunConnected);
  const partyTyme = useSearch({
    query: useHostState(wordsSearched),
    enabled: useHostState(isPartyTymeAsked),
    scope: useHostState(partyTymeScope),
    ask: bridge.partyTyme.search,
  });
  const partyTymeConnected = useHostState(isPartyTymeConnected);
  const youtube = useSearch({
    query: useHostState(wordsSearched),
    enabled: useHostState(isYouTubeAsked),
    scope: useHostState(youtubeScope),
    restMs: YOUTUBE_REST_MS,
    ask: bridge.youtubeSearch.search,
    cancel: bridge.youtubeSearch.cancel,
  });
  const tracks = catalog.page?.tracks;
  const finds = useMemo(
    (): OnlineFinds => ({
      communityTracks: tracks?.filter(isCatalogVideo) ?? [],
      karaFunConnected,
      karaFun: karaFun.answer,
      partyTymeConnected,
      partyTyme: partyTyme.answer,
      catalogs: services.answer,
      youtube: youtube.answer,
    }),
    [tracks, karaFunConnected, karaFun.answer, partyTymeConnected, partyTyme.answer, services.answer, youtube.answer],
  );
  return (
    <OnlineSearchesContext value={{ catalog, services, karaFun, partyTyme, youtube, finds }}>
      {children}
    </OnlineSearchesContext>
  );
}

export function useOnlineSearches(): OnlineSearches {
  const searches = useContext(OnlineSearchesContext);
  if (!searches) throw new Error('This component stands outside the online searches.');
  return searches;
}

const browsedInCatalog = derived(({ browse }: HostState) => [browse?.facet ?? null], browseFiltersOf);

const catalogQuery = (state: HostState): string => {
  const facet = state.browse?.facet;
  return facet?.kind === 'brand' ? (facet.brand ?? '') : wordsSearched(state);
};
