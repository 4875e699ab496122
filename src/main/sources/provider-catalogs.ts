/*
 * Searches the provider catalogs that this build knows and remembers which pages the latest search
 * may open. A search notes its conditions, asks the providers side by side, and checks the
 * conditions again before it filters the songs and keeps their addresses. `pageOf` repeats that
 * check, so a change of settings, policy or sign-in withdraws the pages without anyone clearing
 * them. `status` describes the providers from the settings and profile files and asks no catalog.
 */
import { isDeepStrictEqual } from 'node:util';
import { ProviderSearch } from '../../catalog/providers/provider-search.ts';
import { readStingrayProfile } from '../../catalog/providers/stingray.ts';
import { readSunflyKey } from '../../catalog/providers/sunfly-key.ts';
import type {
  ProviderCatalogResult,
  ProviderCatalogSong,
  ProviderCatalogStatus,
} from '../../domain/library/online-songs.ts';
import { validProviderQuery } from '../../domain/settings/provider-query.ts';
import { blacklistOf } from '../../domain/show/allowed-versions.ts';
import { PROVIDER_CATALOG_LABELS, type ProviderCatalogId } from '../../shared/provider-catalogs.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { offeredServices } from './offered-services.ts';

/** The catalogs of KaraFun, Party Tyme, Sunfly and Stingray, in which songs are looked up. */
export interface ProviderCatalogs {
  status(): Promise<readonly ProviderCatalogStatus[]>;
  /**
   * Takes any value, as the query comes unchecked; a bad one is answered with `invalid-input` for
   * each known provider, not with an exception.
   */
  search(query: unknown): Promise<readonly ProviderCatalogResult[]>;
  /** The provider's page of a song that the latest search has found. Null: it isn't on offer any more. */
  pageOf(provider: ProviderCatalogId, id: string): string | null;
  karaFunDuets(ids: readonly string[], signal: AbortSignal): Promise<Readonly<Record<string, boolean>>>;
  shutdown(): Promise<void>;
}

/**
 * `searchOne` recognises this very text, so compare against the constant and keep it distinct from
 * `SIGN_IN`.
 */
const HIDDEN = 'This source is disabled in Sources.';
const SIGN_IN = 'Sign in to KaraFun in Sources to search its songs.';

export function createProviderCatalogs(running: Running, services: Uses<'karaokeProviders'>): ProviderCatalogs {
  // Made at the first search or duet lookup, with the deployment as it is then; later changes to
  // the addresses don't reach it.
  let made: ProviderSearch | null = null;
  const catalogs = () => {
    const { karaFun, partyTymeCatalogOrigin, sunfly, stingrayOrigin } = running.deployment;
    made ??= new ProviderSearch({
      karaFunWeb: karaFun?.webOrigin ?? null,
      partyTymeCatalog: partyTymeCatalogOrigin,
      sunflyStore: sunfly?.storeOrigin ?? null,
      sunflyApi: sunfly?.apiOrigin ?? null,
      stingray: stingrayOrigin,
    });
    return made;
  };
  /** Of the latest search, and what it was found under. */
  let found: { readonly scope: readonly unknown[]; readonly pages: ReadonlyMap<string, string> } | null = null;
  // Numbers the searches. One whose number is no longer the highest has been overtaken.
  let searches = 0;

  /** Whoever searched under other conditions has found something else. */
  const scopeNow = (): readonly unknown[] => {
    const { settings, state } = running;
    const { providerCatalogEnabled, providerCatalogProfiles, songBlacklist, artistBlacklist, sourceVisibility } =
      settings;
    // Compared by content, so settings written again unchanged keep the pages. The entries are
    // references: a change is noticed because settings and policy are replaced, not altered in
    // place. Whatever new setting decides which songs may show belongs in this list too. Of the
    // sign-in only its presence counts.
    return [
      providerCatalogEnabled,
      providerCatalogProfiles,
      songBlacklist,
      artistBlacklist,
      sourceVisibility,
      state.policy,
      services.karaokeProviders.karaFun.account.signIn !== null,
    ];
  };
  const known = () => offeredServices(running.deployment).providerCatalogs;
  const takesProfile = (provider: ProviderCatalogId): boolean =>
    provider === 'stingray' || (provider === 'sunfly' && Boolean(running.deployment.sunfly?.apiOrigin));
  // Null for a provider that takes no profile, even if a path is saved, and for an empty path,
  // which is how a cleared profile is stored.
  const profileOf = (provider: ProviderCatalogId) =>
    (takesProfile(provider) && running.settings.providerCatalogProfiles[provider]) || null;

  /** In one sentence; null: it can be searched. */
  const obstacle = (provider: ProviderCatalogId): string | null => {
    // Visibility comes first, so a hidden KaraFun is reported as disabled and nobody is asked to
    // sign in for it.
    if (!running.settings.sourceVisibility[provider]) return HIDDEN;
    return provider === 'karafun' && !services.karaokeProviders.karaFun.account.signIn ? SIGN_IN : null;
  };
  // What stops the search of all providers at once, whereas `obstacle` speaks of one.
  const blockade = (): string | null => {
    const { settings, state } = running;
    if (!settings.providerCatalogEnabled) return 'Service catalog search is disabled.';
    // A list of included versions blocks even when it is empty; only null means that the show
    // makes no such choice.
    return state.policy.ageRestricted || state.policy.includeVersionIds !== null
      ? 'Service catalog results are hidden by the show policy because these recordings have not been approved for this show.'
      : null;
  };

  const searchOne = async (provider: ProviderCatalogId, query: string): Promise<ProviderCatalogResult> => {
    const label = PROVIDER_CATALOG_LABELS[provider];
    const answer = { provider, label, songs: [] };
    const message = obstacle(provider);
    // Hidden by the host's own choice is no trouble, hence `ok` with no songs; a missing sign-in
    // is reported as `unauthorized`.
    if (message === HIDDEN) return { ...answer, status: 'ok', message };
    if (message !== null) return { ...answer, status: 'unauthorized', message };
    try {
      // The `await` is needed: without it a rejection would pass by this `catch`, and one failing
      // provider would bring down the results of the others in `Promise.all`.
      return await catalogs().search(provider, profileOf(provider), query);
    } catch (error) {
      running.reportFault(error);
      const unavailable = `${label} search is unavailable. Other sources remain available.`;
      return { ...answer, status: 'unavailable', message: unavailable };
    }
  };

  return {
    async status() {
      return Promise.all(
        known().map(async (provider) => {
          const card = { ...(await cardOf(provider, profileOf(provider))), takesProfile: takesProfile(provider) };
          const { providerCatalogEnabled } = running.settings;
          // The provider's own obstacle goes before the general switch. Either one replaces the
          // card's message and marks it unsearchable, but leaves `configured` as it was.
          const message =
            obstacle(provider) ??
            (providerCatalogEnabled ? null : 'Service catalog search is disabled in Preferences.');
          return message === null ? card : { ...card, searchAvailable: false, message };
        }),
      );
    },
    async search(query) {
      searches += 1;
      const search = searches;
      // Taken before the first `await`, so that a change during the search shows up in the later
      // comparison.
      const scope = scopeNow();
      // Also a search that finds nothing withdraws the pages of the one before it.
      found = null;
      const refuse = (status: ProviderCatalogResult['status'], message: string) =>
        known().map((provider) => {
          const label = PROVIDER_CATALOG_LABELS[provider];
          return { provider, label, status, songs: [], message };
        });
      if (!validProviderQuery(query)) {
        return refuse('invalid-input', 'Enter 2–200 characters to search service catalogs.');
      }
      const blocked = blockade();
      if (blocked !== null) return refuse('unavailable', blocked);
      const results = await Promise.all(known().map((provider) => searchOne(provider, query.trim())));
      // Results found under old conditions are thrown away whole, since providers may have been
      // hidden or the policy tightened meanwhile.
      if (!isDeepStrictEqual(scope, scopeNow())) {
        return refuse('unavailable', 'The search or show configuration changed. Search again.');
      }
      const blacklist = blacklistOf(running.settings);
      // A missing artist is checked as an empty name, so a song without one can still be blocked
      // by its title.
      const allowed = results.map((result) => ({
        ...result,
        songs: result.songs.filter(({ title, artist }) => !blacklist.isBlocked({ title, artist: artist ?? '' })),
      }));
      // The library and the view of the sources may search at once. Only the pages of the latest search open.
      if (search !== searches) return allowed.map(withoutPages);
      // Songs without an address stay in the results but get no entry here, so `pageOf` answers
      // null for them.
      const pages = allowed.flatMap(({ songs }) =>
        songs.flatMap((song) => (song.webUrl === null ? [] : [[keyOf(song), song.webUrl] as const])),
      );
      found = { scope, pages: new Map(pages) };
      return allowed;
    },
    pageOf(provider, id) {
      // The blockade is asked again because the search itself may have been allowed. Missing
      // entries and failed checks both end as null.
      const isCurrent = found !== null && blockade() === null && isDeepStrictEqual(found.scope, scopeNow());
      return (isCurrent && found?.pages.get(keyOf({ provider, id }))) || null;
    },
    karaFunDuets: (ids, signal) => catalogs().karaFunDuets(ids, signal),
    async shutdown() {
      // If nothing was ever looked up there is nothing to close, and none is made just for that.
      await made?.close();
    },
  };
}

const withoutPages = (result: ProviderCatalogResult): ProviderCatalogResult => {
  return { ...result, songs: result.songs.map((song) => ({ ...song, webUrl: null })) };
};

/**
 * Ids are unique within one provider only, so its name goes in front: `sunfly` and `store:1` give
 * `sunfly:store:1`.
 */
const keyOf = ({ provider, id }: Pick<ProviderCatalogSong, 'provider' | 'id'>) => `${provider}:${id}`;

const PUBLIC = { configured: true, searchAvailable: true, playbackAvailable: false, catalogMode: 'public' } as const;

async function cardOf(
  provider: ProviderCatalogId,
  profile: string | null,
): Promise<Omit<ProviderCatalogStatus, 'takesProfile'>> {
  const label = PROVIDER_CATALOG_LABELS[provider];
  if (provider === 'karafun' || provider === 'partytyme') {
    const message = 'Public catalog metadata. No account needed for search. Subscription playback is not connected.';
    return { ...PUBLIC, provider, label, message };
  }
  // Sunfly has two faces: without a profile the public store, with one the developer access
  // described below, even if the file turns out unreadable.
  if (provider === 'sunfly' && profile === null) {
    const message =
      'Public store title/SKU search. Artist search is not verified. Store IDs differ from streaming IDs. No account needed; playback is pending.';
    return { ...PUBLIC, provider, label: 'Sunfly Store', message };
  }
  const read = provider === 'sunfly' ? readSunflyKey : readStingrayProfile;
  // Reads the file and asks no service, which is why the message calls the access not yet
  // verified. Without a path nothing is read.
  const configured = profile !== null && (await read(profile)) !== null;
  const wanted = provider === 'sunfly' ? 'access-key file' : 'catalog JSON profile';
  return {
    provider,
    label,
    configured,
    searchAvailable: configured,
    playbackAvailable: false,
    catalogMode: 'developer',
    message: configured
      ? `${label} profile configured; API access is not yet verified. Search only; playback is pending.`
      : `${label} needs a valid private provider-issued developer ${wanted}. An ordinary account login is not a developer key.`,
  };
}
