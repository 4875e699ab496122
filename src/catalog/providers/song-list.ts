import { setTimeout as wait } from 'node:timers/promises';
import type { ProviderCatalogSong } from '../../domain/library/online-songs.ts';
import { searchTerms } from '../../domain/library/search-text.ts';
import { ReadyThread } from '../../machine/ready-thread.ts';
import { beforeAbort } from '../../shared/before-abort.ts';
import { inTurn } from '../../shared/in-turn.ts';
import type { ServiceTrouble } from '../../shared/service-trouble.ts';
import type { ListAnswer, ListOrder, ListPlace } from './list-worker.ts';

const LIFETIME_MS = 24 * 60 * 60_000;
/** So long a search waits for a catalog. */
const PATIENCE_MS = 5000;
/** Songs that are found already don't wait longer to be known as duets. */
const DUETS_PATIENCE_MS = 2500;

export type ListSearch =
  | { readonly status: 'ok'; readonly songs: readonly ProviderCatalogSong[]; readonly isOld: boolean }
  | { readonly status: ServiceTrouble };

/** Nobody waits longer for what is still on its way: it may be there for the next search. */
export function soonEnough<Answer>(answer: Promise<Answer>): Promise<Answer | 'timed-out'> {
  return Promise.race([answer, wait(PATIENCE_MS, 'timed-out' as const, { ref: false })]);
}

type ListThread = ReadyThread<ListOrder, ListAnswer>;

/** A list that is loaded: it lies in a thread of its own, for the largest have a hundred thousand songs. */
interface HeldList {
  readonly thread: ListThread;
  /** By a clock that is never set back, as that of the day may be once there is a network. */
  readonly loadedAt: number;
}

/** A whole catalog, loaded once a day and searched here. While it is loaded anew, the one from yesterday answers. */
export class SongList {
  readonly #place: ListPlace;
  readonly #tryAgainMs: number;
  readonly #inTurn = inTurn();
  readonly #closing = new AbortController();
  #held: HeldList | null = null;
  #loading: Promise<ServiceTrouble | null> | null = null;
  #trouble: ServiceTrouble = 'unavailable';
  #nextTry = 0;

  /** `tryAgainMs`: so long after a failure nothing is asked. */
  constructor(place: ListPlace, tryAgainMs: number) {
    this.#place = place;
    this.#tryAgainMs = tryAgainMs;
  }

  /** `id`: only the song with this id; null: all in which each word of the query stands. */
  async search(query: string, id: string | null, most: number): Promise<ListSearch> {
    const trouble = await this.#load();
    // Who may no longer read it sees nothing of yesterday's either.
    if (trouble === 'unauthorized') return { status: trouble };
    const answer = await this.#ask({ type: 'search', words: searchTerms(query), id, most });
    if (!answer || !('songs' in answer)) return { status: trouble ?? 'unavailable' };
    return { status: 'ok', songs: answer.songs, isOld: trouble !== null };
  }

  /** Which of these songs are duets, as far as that is known by now. */
  async duets(ids: readonly string[], signal: AbortSignal): Promise<Readonly<Record<string, boolean>>> {
    if (ids.length === 0 || signal.aborted) return {};
    const enough = AbortSignal.any([signal, AbortSignal.timeout(DUETS_PATIENCE_MS)]);
    await beforeAbort(this.#load(), enough).catch(() => {});
    const answer = signal.aborted ? null : await this.#ask({ type: 'duets', ids });
    return answer && 'duets' in answer ? answer.duets : {};
  }

  /** For good, also while it is being loaded. */
  close(): Promise<void> {
    this.#closing.abort();
    return this.#hold(null);
  }

  /** In place of the one before, which whoever searches in it still reads to the end. */
  async #hold(list: HeldList | null): Promise<void> {
    const before = this.#held;
    this.#held = list;
    await before?.thread.end();
  }

  /** Null: a list of today is there. */
  async #load(): Promise<ServiceTrouble | null> {
    const now = performance.now();
    if (this.#held && now - this.#held.loadedAt < LIFETIME_MS) return null;
    if (!this.#loading && now < this.#nextTry) return this.#trouble;
    this.#loading ??= this.#loadAnew().finally(() => {
      this.#loading = null;
    });
    return soonEnough(this.#loading);
  }

  async #loadAnew(): Promise<ServiceTrouble | null> {
    const thread: ListThread = new ReadyThread(new URL('./list-worker.ts', import.meta.url), null);
    const answer = await thread.ask({ type: 'load', place: this.#place }, this.#closing.signal).catch(() => null);
    const trouble = answer && 'trouble' in answer ? answer.trouble : 'unavailable';
    if (trouble === null) {
      await this.#hold({ thread, loadedAt: performance.now() });
    } else {
      await thread.end();
      this.#trouble = trouble;
      this.#nextTry = performance.now() + this.#tryAgainMs;
    }
    return trouble;
  }

  /** Null: there is no list. */
  #ask(order: ListOrder): Promise<ListAnswer | null> {
    return this.#inTurn(async () => {
      const held = this.#held;
      try {
        return held && (await held.thread.ask(order, null));
      } catch {
        if (this.#held === held) this.#held = null;
        return null;
      }
    });
  }
}
