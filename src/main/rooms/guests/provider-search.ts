import type { ShowState } from '../../../domain/show/state.ts';
import { type RecordingKey, recordingKeyFor } from '../../../domain/songs/recording-key.ts';
import { sourceForVersion, type VersionSourceId } from '../../../domain/songs/version-source.ts';
import { isGuestName, isGuestText, MAX_GUEST_TEXT } from '../../../remote/guest-text.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { GuestProviderCatalog, GuestProviderTrack, KaraokeNerdsPage } from './guest-providers.ts';
import { type Asked, SharedSearches } from './shared-searches.ts';

/** Nobody has rated their songs: a show for all ages has none of them. */
const UNRATED: readonly VersionSourceId[] = ['karaokenerds', 'partytyme', 'youtube'];

/** Shorter queries find too much. */
export const MIN_SEARCH = 2;

const LONGEST_SEARCH_MS = 60_000;
/** In one source: some start a program for each. */
const SEARCHES_AT_ONCE = 4;
/** So that nobody among a hundred guests waits in vain for a catalog that takes half a second. */
const PAGES_AT_ONCE = 8;
/** Of Karaoke Nerds, for one search: nobody makes the host read the whole catalog. */
const MOST_PAGES = 20;
const MOST_ROWS = 100;
const CURSOR = /^[\w-]{1,600}$/;
const CHANGED = 'The source changed during the search.';

/** A song that a search has found. */
export interface CatalogCandidate {
  readonly track: GuestProviderTrack;
  readonly recording: RecordingKey;
  readonly source: VersionSourceId;
  /** Of the source, when the song was found. */
  readonly generation: string;
}

/** What is known by now. */
export interface FoundSoFar {
  /** Each answer is the same list until there is another one. */
  readonly answers: readonly (readonly CatalogCandidate[])[];
  /** Each settles when more is known. */
  readonly coming: readonly Promise<void>[];
}

export interface PagesSoFar extends FoundSoFar {
  /** The pages that were wished for are here, and there is another one. */
  readonly hasNext: boolean;
}

interface CandidatePage {
  readonly candidates: readonly CatalogCandidate[];
  /** Null after the last page. */
  readonly nextCursor: string | null;
}

const NOTHING: PagesSoFar = { answers: [], coming: [], hasNext: false };
const LEADS_NOWHERE: CandidatePage = { candidates: [], nextCursor: null };

/**
 * Asks the services for all guests together: what several look for is looked for once. Nobody waits here, and no service
 * that fails is heard of: each look tells what is known by then, and keeps the search going.
 */
export class ProviderSearch {
  readonly #providers: GuestProviderCatalog;
  readonly #now: () => number;
  /** One for each source: a slow one holds up no other. */
  readonly #searches = new Map<VersionSourceId, SharedSearches<readonly CatalogCandidate[]>>();
  readonly #pages: SharedSearches<CandidatePage>;

  constructor(providers: GuestProviderCatalog, now: () => number) {
    this.#providers = providers;
    this.#now = now;
    this.#pages = new SharedSearches(PAGES_AT_ONCE, now);
  }

  /** In all sources but Karaoke Nerds where that is read page by page. */
  find(guestId: string, query: string, { policy }: Pick<ShowState, 'policy'>): FoundSoFar {
    if (policy.includeVersionIds !== null) return NOTHING;
    const asked = this.#searched(policy.ageRestricted).map((source) => this.#ask(source, guestId, query));
    return {
      answers: asked.flatMap(({ answer }) => (answer ? [answer] : [])),
      coming: asked.flatMap(({ coming }) => coming ?? []),
    };
  }

  /** The first `most` pages of Karaoke Nerds. One is asked for after the other. */
  findInPages(guestId: string, query: string, { policy }: Pick<ShowState, 'policy'>, most: number): PagesSoFar {
    const { pageKaraokeNerds } = this.#providers;
    const isOpen = policy.includeVersionIds === null && !policy.ageRestricted;
    if (!isOpen || !pageKaraokeNerds || !this.#providers.sources().includes('karaokenerds')) return NOTHING;
    const generation = this.#providers.generation('karaokenerds');
    const questionAt = (cursor: string | null) => JSON.stringify([query, cursor, generation]);
    const readPage = async (cursor: string | null): Promise<CandidatePage> => {
      let page: KaraokeNerdsPage | null = null;
      try {
        page = await pageKaraokeNerds(query, cursor);
      } finally {
        // The catalog may have been replaced: then only its new first page leads on.
        if (page === null) this.#pages.expire(questionAt(null));
      }
      if (page === null) return LEADS_NOWHERE;
      const { tracks, nextCursor } = page;
      const isUsable = nextCursor === null || (nextCursor !== cursor && CURSOR.test(nextCursor));
      if (!isUsable || this.#providers.generation('karaokenerds') !== generation) throw new Refusal(CHANGED);
      return { candidates: candidatesOf(tracks, 'karaokenerds', generation), nextCursor };
    };

    const pages: CandidatePage[] = [];
    const coming: Promise<void>[] = [];
    let cursor: string | null = null;
    do {
      const at: string | null = cursor;
      const asked = this.#pages.ask(questionAt(at), guestId, () => readPage(at));
      if (asked.coming) coming.push(asked.coming);
      if (asked.answer) pages.push(asked.answer);
      cursor = asked.answer?.nextCursor ?? null;
    } while (cursor !== null && pages.length < Math.min(most, MOST_PAGES));
    const answers = pages.map(({ candidates }) => candidates);
    return { answers, coming, hasNext: cursor !== null && pages.length < MOST_PAGES };
  }

  #searched(isAgeRestricted: boolean): readonly VersionSourceId[] {
    return this.#providers.sources().filter((source) => {
      if (source === 'local' || (isAgeRestricted && UNRATED.includes(source))) return false;
      return source !== 'karaokenerds' || this.#providers.pageKaraokeNerds === null;
    });
  }

  #ask(source: VersionSourceId, guestId: string, query: string): Asked<readonly CatalogCandidate[]> {
    const searches = this.#searches.get(source) ?? new SharedSearches(SEARCHES_AT_ONCE, this.#now);
    this.#searches.set(source, searches);
    const generation = this.#providers.generation(source);
    return searches.ask(JSON.stringify([query, generation]), guestId, async () => {
      const tooLong = AbortSignal.timeout(LONGEST_SEARCH_MS);
      const tracks = await this.#providers.search(source, query, tooLong).catch((error: unknown) => {
        throw tooLong.aborted ? new Refusal('The search took too long.', { cause: error }) : error;
      });
      // What is there now may be another account's.
      if (this.#providers.generation(source) !== generation) throw new Refusal(CHANGED);
      return candidatesOf(tracks, source, generation);
    });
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
