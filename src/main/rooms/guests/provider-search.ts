import type { ShowState } from '../../../domain/show/state.ts';
import { type RecordingKey, recordingKeyFor } from '../../../domain/songs/recording-key.ts';
import { sourceForVersion, type VersionSourceId } from '../../../domain/songs/version-source.ts';
import { isGuestName, isGuestText, MAX_GUEST_TEXT } from '../../../remote/guest-text.ts';
import { beforeAbort } from '../../../shared/before-abort.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { dropOldest } from './drop-oldest.ts';
import type { GuestProviderCatalog, GuestProviderTrack } from './guest-providers.ts';

/** In the order in which their songs are listed. */
export const SEARCH_SOURCES = ['karaokenerds', 'karafun', 'partytyme', 'youtube'] as const;

/** Shorter queries find too much. */
export const MIN_SEARCH = 2;

const DEADLINE_MS = 5_000;
const CACHE_MS = 20_000;
const MOST_AT_ONCE = 4;
const MOST_CACHED = 40;
const MOST_ROWS = 100;
const CURSOR = /^[\w-]{1,512}$/;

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

/** Asks the services for all guests together: what several look for at a time is looked for once. */
export class ProviderSearch {
  readonly #providers: GuestProviderCatalog;
  readonly #now: () => number;
  readonly #searches = new Map<string, Promise<readonly CatalogCandidate[]>>();
  readonly #cached = new Map<
    string,
    { readonly candidates: readonly CatalogCandidate[]; readonly expiresAt: number }
  >();
  readonly #asked = new Set<Promise<unknown>>();
  readonly #pages = new Map<string, Promise<CandidatePage>>();

  constructor(providers: GuestProviderCatalog, now: () => number) {
    this.#providers = providers;
    this.#now = now;
  }

  /** True when Karaoke Nerds is read page by page, and takes no part in `find`. */
  pagesKaraokeNerds({ policy }: Pick<ShowState, 'policy'>): boolean {
    const isOpen = policy.includeVersionIds === null && !policy.ageRestricted;
    return isOpen && this.#providers.pageKaraokeNerds !== null && this.#providers.sources().includes('karaokenerds');
  }

  /** Never fails: a source that does, or is too slow, has found nothing. */
  async find(query: string, { policy }: Pick<ShowState, 'policy'>): Promise<readonly CatalogCandidate[]> {
    const text = query.trim();
    if (text.length < MIN_SEARCH || policy.includeVersionIds !== null) return [];
    const sources = this.#searched(policy.ageRestricted);
    if (sources.length === 0) return [];
    const key = JSON.stringify([text, sources, policy.ageRestricted]);
    const cached = this.#cached.get(key);
    if (cached && cached.expiresAt > this.#now()) return cached.candidates;
    const search = this.#searches.get(key) ?? this.#search(key, text, sources);
    this.#searches.set(key, search);
    return search;
  }

  /** `cursor`: null for the first page. `signal` ends the waiting; the page may still come for others. */
  async karaokeNerdsPage(query: string, cursor: string | null, signal: AbortSignal): Promise<CandidatePage> {
    if (this.#providers.pageKaraokeNerds === null) return { candidates: [], nextCursor: null };
    signal.throwIfAborted();
    const generation = this.#providers.generation('karaokenerds');
    const key = JSON.stringify([query, cursor, generation]);
    let page = this.#pages.get(key);
    if (!page) {
      if (this.#pages.size >= MOST_AT_ONCE) throw new Refusal('Karaoke Nerds search is busy. Try again.');
      page = this.#fetchPage(query, cursor, generation).finally(() => this.#pages.delete(key));
      this.#pages.set(key, page);
    }
    return beforeAbort(page, signal);
  }

  #searched(isAgeRestricted: boolean): readonly SearchedSource[] {
    const offered = this.#providers.sources();
    return SEARCH_SOURCES.filter((source) => {
      if (isAgeRestricted && source !== 'karafun') return false;
      if (source === 'karaokenerds' && this.#providers.pageKaraokeNerds !== null) return false;
      return offered.includes(source);
    }).map((source) => [source, this.#providers.generation(source)]);
  }

  async #search(key: string, text: string, sources: readonly SearchedSource[]): Promise<readonly CatalogCandidate[]> {
    const signal = AbortSignal.timeout(DEADLINE_MS);
    try {
      while (this.#asked.size >= MOST_AT_ONCE) await beforeAbort(Promise.race(this.#asked), signal);
      const answers = Promise.all(sources.map((source) => this.#ask(source, text, signal)));
      this.#asked.add(answers);
      const candidates = (await answers.finally(() => this.#asked.delete(answers))).flat();
      if (candidates.length > 0) {
        this.#cached.delete(key);
        this.#cached.set(key, { candidates, expiresAt: this.#now() + CACHE_MS });
        dropOldest(this.#cached, MOST_CACHED);
      }
      return candidates;
    } catch {
      // Others have taken all the time there was.
      return [];
    } finally {
      this.#searches.delete(key);
    }
  }

  async #ask([source, generation]: SearchedSource, text: string, signal: AbortSignal) {
    try {
      const tracks = await beforeAbort(this.#providers.search(source, text, signal), signal);
      return candidatesOf(tracks, source, generation);
    } catch {
      return [];
    }
  }

  async #fetchPage(query: string, cursor: string | null, generation: string): Promise<CandidatePage> {
    const signal = AbortSignal.timeout(DEADLINE_MS);
    const page = this.#providers.pageKaraokeNerds?.(query, cursor, signal);
    const { tracks = [], nextCursor = null } = page ? await beforeAbort(page, signal) : {};
    const isUsable = nextCursor === null || (nextCursor !== cursor && CURSOR.test(nextCursor));
    if (!isUsable || this.#providers.generation('karaokenerds') !== generation) {
      throw new Refusal('The Karaoke Nerds catalog changed.');
    }
    return { candidates: candidatesOf(tracks, 'karaokenerds', generation), nextCursor };
  }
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
