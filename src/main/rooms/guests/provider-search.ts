import type { ShowState } from '../../../domain/show/state.ts';
import { type RecordingKey, recordingKeyFor } from '../../../domain/songs/recording-key.ts';
import { sourceForVersion, type VersionSourceId } from '../../../domain/songs/version-source.ts';
import { isGuestName, isGuestText, MAX_GUEST_TEXT } from '../../../remote/guest-text.ts';
import { beforeAbort } from '../../../shared/before-abort.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { GuestProviderCatalog, GuestProviderTrack } from './guest-providers.ts';
import { SharedSearches } from './shared-searches.ts';

/** In the order in which their songs are listed. */
export const SEARCH_SOURCES = ['karaokenerds', 'karafun', 'partytyme', 'youtube'] as const;

/** Shorter queries find too much. */
export const MIN_SEARCH = 2;

/** So long a found song can be asked for by its id, and a search counts for all. */
export const RESULT_LIFETIME_MS = 10 * 60_000;

const NOTHING_LIFETIME_MS = 20_000;
const PATIENCE_MS = 5_000;
const LONGEST_SEARCH_MS = 60_000;
/** In one source: some start a program for each. */
const SEARCHES_AT_ONCE = 4;
/** So that nobody among a hundred guests waits in vain for a catalog that takes half a second. */
const PAGES_AT_ONCE = 8;
const MOST_ROWS = 100;
const CURSOR = /^[\w-]{1,600}$/;

/** A song that a search has found. */
export interface CatalogCandidate {
  readonly track: GuestProviderTrack;
  readonly recording: RecordingKey;
  readonly source: VersionSourceId;
  /** Of the source, when the song was found. */
  readonly generation: string;
}

export interface CandidatePage {
  readonly candidates: readonly CatalogCandidate[];
  /** Null after the last page. */
  readonly nextCursor: string | null;
}

type SearchedSource = readonly [source: VersionSourceId, generation: string];

/** Asks the services for all guests together: what several look for is looked for once. */
export class ProviderSearch {
  readonly #providers: GuestProviderCatalog;
  readonly #now: () => number;
  /** One for each source: a slow one holds up no other. */
  readonly #searches = new Map<VersionSourceId, SharedSearches<readonly CatalogCandidate[]>>();
  readonly #pages: SharedSearches<CandidatePage>;

  constructor(providers: GuestProviderCatalog, now: () => number) {
    this.#providers = providers;
    this.#now = now;
    this.#pages = new SharedSearches(PAGES_AT_ONCE, () => RESULT_LIFETIME_MS, now);
  }

  /** True when Karaoke Nerds is read page by page, and takes no part in `find`. */
  pagesKaraokeNerds({ policy }: Pick<ShowState, 'policy'>): boolean {
    const isOpen = policy.includeVersionIds === null && !policy.ageRestricted;
    return isOpen && this.#providers.pageKaraokeNerds !== null && this.#providers.sources().includes('karaokenerds');
  }

  /** Never fails: a source that does, or is too slow this time, has found nothing. */
  async find(query: string, { policy }: Pick<ShowState, 'policy'>): Promise<readonly CatalogCandidate[]> {
    const text = query.trim();
    if (text.length < MIN_SEARCH || policy.includeVersionIds !== null) return [];
    const deadline = AbortSignal.timeout(PATIENCE_MS);
    const found = this.#searched(policy.ageRestricted).map((source) =>
      beforeAbort(this.#ask(source, text), deadline).catch(() => []),
    );
    return (await Promise.all(found)).flat();
  }

  /** `cursor`: null for the first page. `signal` ends the waiting; the page still comes for whoever asks next. */
  async karaokeNerdsPage(query: string, cursor: string | null, signal: AbortSignal): Promise<CandidatePage> {
    const { pageKaraokeNerds } = this.#providers;
    if (pageKaraokeNerds === null) return { candidates: [], nextCursor: null };
    signal.throwIfAborted();
    const generation = this.#providers.generation('karaokenerds');
    const question = JSON.stringify([query, cursor, generation]);
    const fetchPage = async (): Promise<CandidatePage> => {
      const { tracks, nextCursor } = await pageKaraokeNerds(query, cursor);
      const isUsable = nextCursor === null || (nextCursor !== cursor && CURSOR.test(nextCursor));
      if (!isUsable || this.#providers.generation('karaokenerds') !== generation) {
        throw new Refusal('The Karaoke Nerds catalog changed.');
      }
      return { candidates: candidatesOf(tracks, 'karaokenerds', generation), nextCursor };
    };
    return beforeAbort(this.#pages.ask(question, fetchPage), signal);
  }

  #searched(isAgeRestricted: boolean): readonly SearchedSource[] {
    const offered = this.#providers.sources();
    return SEARCH_SOURCES.filter((source) => {
      if (isAgeRestricted && source !== 'karafun') return false;
      if (source === 'karaokenerds' && this.#providers.pageKaraokeNerds !== null) return false;
      return offered.includes(source);
    }).map((source) => [source, this.#providers.generation(source)]);
  }

  #ask([source, generation]: SearchedSource, text: string): Promise<readonly CatalogCandidate[]> {
    const searches = this.#searches.get(source) ?? new SharedSearches(SEARCHES_AT_ONCE, lifetimeOf, this.#now);
    this.#searches.set(source, searches);
    return searches.ask(JSON.stringify([text, generation]), async () => {
      const tracks = await this.#providers.search(source, text, AbortSignal.timeout(LONGEST_SEARCH_MS));
      return candidatesOf(tracks, source, generation);
    });
  }
}

/** Nothing may also mean that the service had trouble. */
function lifetimeOf(found: readonly CatalogCandidate[]): number {
  return found.length > 0 ? RESULT_LIFETIME_MS : NOTHING_LIFETIME_MS;
}

function candidatesOf(
  tracks: readonly GuestProviderTrack[],
  source: VersionSourceId,
  generation: string,
): readonly CatalogCandidate[] {
  return tracks.slice(0, MOST_ROWS).flatMap((track) => {
    const recording = recordingKeyFor(track.source, null);
    const isFit = isGuestName(track.title, MAX_GUEST_TEXT) && isGuestText(track.artist, MAX_GUEST_TEXT);
    if (recording === null || !isFit || sourceForVersion(track) !== source) return [];
    return [{ track, recording, source, generation }];
  });
}
