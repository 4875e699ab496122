/*
 * Takes a query for one provider, checks its length and characters, and passes it to the source
 * for that provider: a list held in this app, or a service that is asked each time. Each branch
 * ends in the same kind of answer, with a status, a message for the host and the songs. Lists are
 * made once and kept between searches, since they hold the loaded catalog and remember the last
 * failure. `close` ends them.
 */
import type { ProviderCatalogResult, ProviderCatalogSong } from '../../domain/library/online-songs.ts';
import { searchTerms } from '../../domain/library/search-text.ts';
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { PROVIDER_CATALOG_LABELS, type ProviderCatalogId } from '../../shared/provider-catalogs.ts';
import { type ListSearch, SongList, soonEnough } from './song-list.ts';
import { readStingrayProfile, searchStingray } from './stingray.ts';
import { readSunflyKey } from './sunfly-key.ts';
import { SunflyStore } from './sunfly-store.ts';

/** Null: this build doesn't know where it is. */
export interface CatalogPlaces {
  readonly karaFunWeb: string | null;
  readonly partyTymeCatalog: string | null;
  readonly sunflyStore: string | null;
  readonly sunflyApi: string | null;
  readonly stingray: string | null;
}

type Status = ProviderCatalogResult['status'];

const MINUTE_MS = 60_000;
const MOST_IN_LIST = 50;
const MOST_FROM_PARTNER = 20;

/** What each of these says of itself, whichever word its service has found for a trouble. */
const PARTNER_TROUBLES: Readonly<Record<Exclude<Status, 'ok' | 'invalid-input'>, string>> = {
  'not-configured': '? needs a valid private provider-issued catalog profile. Choose a profile in Sources.',
  unauthorized: '? refused catalog access. Check the provider-issued credential and account access.',
  'rate-limited': '? has limited catalog requests. Try again later; no automatic retry was made.',
  unavailable: '? catalog is unavailable. Try again later.',
  'timed-out': '? catalog did not finish in time. Try again later.',
  'invalid-response': '? returned an invalid or incomplete catalog response. No partial results are shown.',
};

/** Searches the catalogs of the providers, each by its own rules. It never fails: a trouble is an answer. */
export class ProviderSearch {
  /**
   * A source whose place is null stays null here, and a search in it is answered as unavailable.
   */
  readonly #places: CatalogPlaces;
  readonly #karaFun: SongList | null;
  readonly #partyTyme: SongList | null;
  readonly #store: SunflyStore | null;
  /** By the key that Sunfly has given the host: the one that was used last. */
  #sunfly: { readonly key: string; readonly list: SongList } | null = null;

  constructor(places: CatalogPlaces) {
    const { karaFunWeb, partyTymeCatalog, sunflyStore } = places;
    this.#places = places;
    // The second argument is the pause after a failed load: one minute here, fifteen for Party
    // Tyme.
    this.#karaFun = karaFunWeb === null ? null : new SongList({ list: 'karafun', origin: karaFunWeb }, MINUTE_MS);
    this.#partyTyme =
      partyTymeCatalog === null ? null : new SongList({ list: 'partytyme', origin: partyTymeCatalog }, 15 * MINUTE_MS);
    this.#store = sunflyStore === null ? null : new SunflyStore(sunflyStore);
  }

  /** `profile`: the host's file with what the provider has given him as a developer. */
  async search(provider: ProviderCatalogId, profile: string | null, query: string): Promise<ProviderCatalogResult> {
    switch (provider) {
      case 'karafun':
        return this.#searchKaraFun(query);
      case 'partytyme':
        return this.#searchPartyTyme(query);
      case 'sunfly':
        // Without a profile the public store is searched, with one the catalog that needs a key.
        // The two answer under different labels.
        return profile === null ? this.#searchStore(query) : this.#searchSunfly(profile, query);
      case 'stingray':
        return this.#searchStingray(profile, query);
    }
  }

  /** Which of KaraFun's songs are duets, as far as its public list is there. */
  async karaFunDuets(ids: readonly string[], signal: AbortSignal): Promise<Readonly<Record<string, boolean>>> {
    // Without a list there is an empty record, which says that nothing is known, not that no song
    // is a duet.
    return (await this.#karaFun?.duets(ids, signal)) ?? {};
  }

  async close(): Promise<void> {
    // Sources that were never made give undefined here, which `Promise.all` takes as done.
    await Promise.all([this.#karaFun, this.#partyTyme, this.#sunfly?.list].map((list) => list?.close()));
  }

  async #searchKaraFun(query: string): Promise<ProviderCatalogResult> {
    const answer = answerOf('karafun', 'KaraFun');
    if (!isQuery(query, 2, 200)) return answer('invalid-input', 'Enter 2–200 characters to search KaraFun.');
    // The length alone isn't enough: a query can be long enough and still leave fewer than two
    // characters once it is folded into search terms.
    if (!isSearchable(query)) return answer('invalid-input', 'Enter at least two searchable characters.');
    // "KV-42" or "kv-42" asks for the song with the id "42" alone. Anything else, also "KV-042"
    // with its leading zero, leaves `id` null and is searched by its words.
    const [, id = null] = /^KV-([1-9]\d{0,11})$/i.exec(query.trim()) ?? [];
    const found = await searchIn(this.#karaFun, query, id, MOST_IN_LIST);
    if (found.status !== 'ok') {
      return answer(
        found.status,
        'KaraFun catalog could not be loaded. Local songs and other sources remain available.',
      );
    }
    // `isOld` is set when the list was due to be loaded anew and that hasn't succeeded yet, so the
    // songs come from the earlier one.
    const about = found.isOld
      ? 'Saved catalog; refresh unavailable.'
      : 'Public catalog cached for up to 24 hours while the app is open.';
    return answer('ok', `${about} Search only; subscription playback is not connected.`, found.songs);
  }

  async #searchPartyTyme(query: string): Promise<ProviderCatalogResult> {
    const answer = answerOf('partytyme', 'Party Tyme');
    if (!isQuery(query, 2, 160)) return answer('invalid-input', 'Enter 2–160 characters to search Party Tyme.');
    if (!isSearchable(query)) return answer('invalid-input', 'Enter at least two searchable characters.');
    const found = await searchIn(this.#partyTyme, query, null, MOST_IN_LIST);
    if (found.status !== 'ok') {
      // Only a rate limit gets its own words; the exact status still goes into the answer.
      const trouble = found.status === 'rate-limited' ? 'is rate limited' : 'could not be loaded';
      return answer(found.status, `Party Tyme catalog ${trouble}; try again later.`);
    }
    const about = found.isOld
      ? 'Using an older cached Party Tyme catalog because refresh failed'
      : 'Party Tyme public catalog';
    return answer('ok', `Search only. ${about}; playback is not connected.`, found.songs);
  }

  async #searchStore(query: string): Promise<ProviderCatalogResult> {
    const answer = answerOf('sunfly', 'Sunfly Store');
    if (!isQuery(query, 2, 160)) return answer('invalid-input', 'Enter 2–160 characters to search Sunfly Store.');
    // The search isn't cancelled when the patience of `soonEnough` ends; only this answer stops
    // waiting for it.
    const found = this.#store ? await soonEnough(this.#store.search(query)) : 'unavailable';
    if (found === 'busy') return answer('rate-limited', 'Sunfly Store search is busy. Try again shortly.');
    // Strings are troubles and arrays are songs. "busy" had to be handled before, as it is no
    // status of an answer.
    if (typeof found === 'string') return answer(found, STORE_TROUBLES[found] ?? STORE_UNAVAILABLE);
    // One song without an artist is enough to add the note to the message.
    const isUnsure = found.some(({ artist }) => artist === null);
    return answer(
      'ok',
      `Sunfly Store title/SKU search, first-page individual songs only. Artist search is not verified. Store IDs are not streaming IDs; playback is not connected.${isUnsure ? ' Some artist details could not be verified.' : ''}`,
      found,
    );
  }

  async #searchSunfly(profile: string, query: string): Promise<ProviderCatalogResult> {
    const answer = partnerAnswerOf('sunfly');
    // Three characters may still hold no search term, and then there would be no word to look for.
    if (!isQuery(query, 3, 128) || searchTerms(query).length === 0) {
      return answer('invalid-input', 'Sunfly search needs 3–128 characters.');
    }
    // The file is read at each search, so another key in the same file takes effect without a
    // restart.
    const key = await readSunflyKey(profile);
    const { sunflyApi: origin } = this.#places;
    if (key === null || origin === null) return answer('not-configured');
    // The same key keeps its list and with it the loaded catalog. Another key needs a list of its
    // own, as the key is part of what the list is loaded with.
    if (this.#sunfly?.key !== key) {
      const before = this.#sunfly;
      // Set first: two may search at once when the host has chosen another key.
      this.#sunfly = { key, list: new SongList({ list: 'sunfly', origin, accessKey: key }, MINUTE_MS / 2) };
      // Closing also stops a load that is still under way for the earlier key.
      await before?.list.close();
    }
    const found = await searchIn(this.#sunfly.list, query, null, MOST_FROM_PARTNER);
    if (found.status !== 'ok') return answer(found.status);
    return answer(
      'ok',
      'Search of the complete Sunfly catalog snapshot, cached in this app for up to 24 hours. Playback is not available.',
      found.songs,
    );
  }

  async #searchStingray(path: string | null, query: string): Promise<ProviderCatalogResult> {
    const answer = partnerAnswerOf('stingray');
    if (!isQuery(query, 3, 40)) return answer('invalid-input', 'Stingray search needs 3–40 characters.');
    const profile = path === null ? null : await readStingrayProfile(path);
    const { stingray: origin } = this.#places;
    // The profile is null when none was chosen, and also when its file can't be read or has the
    // wrong form.
    if (profile === null || origin === null) return answer('not-configured');
    // Troubles come back as strings instead of being thrown, so the check below sees both those of
    // the service and the end of patience.
    const found = await soonEnough(searchStingray(origin, profile, query.trim()));
    if (typeof found === 'string') return answer(found);
    return answer('ok', 'Stingray catalog search only. Playback is not available.', found);
  }
}

const STORE_UNAVAILABLE = 'Sunfly Store search is unavailable. Other sources remain available.';
/**
 * Statuses that are missing here fall back to `STORE_UNAVAILABLE`.
 */
const STORE_TROUBLES: Partial<Record<Status, string>> = {
  'timed-out': 'Sunfly Store search timed out. Other sources remain available.',
  'invalid-response': 'Sunfly Store returned an unexpected catalog response.',
};

/**
 * The provider and its label are bound beforehand, so a search names only what differs. Left out,
 * the message is empty and there are no songs.
 */
type Answer = (status: Status, message?: string, songs?: readonly ProviderCatalogSong[]) => ProviderCatalogResult;

function answerOf(provider: ProviderCatalogId, label: string): Answer {
  return (status, message = '', songs = []) => ({ provider, label, status, songs, message });
}

function partnerAnswerOf(provider: 'sunfly' | 'stingray'): Answer {
  const label = PROVIDER_CATALOG_LABELS[provider];
  const answer = answerOf(provider, label);
  return (status, message, songs) => {
    // These two statuses have no text of their own in `PARTNER_TROUBLES`, so their callers pass a
    // message.
    const trouble = status === 'ok' || status === 'invalid-input' ? '' : PARTNER_TROUBLES[status];
    // A message that was passed wins. Otherwise the one "?" in the text gives way to the label.
    return answer(status, message ?? trouble.replace('?', label), songs);
  };
}

async function searchIn(list: SongList | null, query: string, id: string | null, most: number): Promise<ListSearch> {
  // Takes the same shape as a failed search, so callers need no separate case for a missing list.
  return list ? list.search(query, id, most) : { status: 'unavailable' };
}

function isQuery(query: string, shortest: number, longest: number): boolean {
  // Length is counted without the spaces around the query, but control characters are looked for
  // in the query as it was typed.
  return query.trim().length >= shortest && query.trim().length <= longest && !hasControlCharacters(query);
}

/** Accents alone find nothing. */
function isSearchable(query: string): boolean {
  // The joining space counts too: two terms of one letter each, "a b", make three characters and
  // pass.
  return searchTerms(query).join(' ').length >= 2;
}
