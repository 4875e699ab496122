import { existsSync } from 'node:fs';
import type { CatalogBrowseFilter } from '../../domain/library/catalog-browse.ts';
import { recentTrackRange } from '../../domain/library/latest-tracks.ts';
import type { CatalogPage } from '../../domain/library/online-songs.ts';
import { ReadyThread } from '../../machine/ready-thread.ts';
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { inTurn } from '../../shared/in-turn.ts';
import { Refusal } from '../../shared/refusal.ts';
import { failedPage } from './failed-page.ts';
import type { SnapshotWish } from './search-snapshot.ts';
import type { SnapshotOrder } from './snapshot-worker.ts';

/** A large catalog takes hundreds of MB, which a host who only saw the latest tracks has back soon. */
const IDLE_MS = 10 * 60_000;

/**
 * The copy of the Karaoke Nerds catalog that another program keeps on this computer. It is read and searched in a thread:
 * the largest one takes seconds. Only one thread holds it, so the questions take turns.
 */
export class LocalCatalog {
  readonly #path: string;
  readonly #thread = new ReadyThread<SnapshotOrder, CatalogPage>(
    new URL('./snapshot-worker.ts', import.meta.url),
    IDLE_MS,
  );
  readonly #inTurn = inTurn();
  readonly #closing = new AbortController();

  constructor(path: string) {
    this.#path = path;
  }

  /** `cursor`: null for the first page. */
  async search(query: string, browse: CatalogBrowseFilter | null, cursor: string | null): Promise<CatalogPage> {
    if (query.length > 200 || hasControlCharacters(query)) throw new Refusal('Invalid catalog search.');
    if (!browse && query.trim().length < 2) throw new Refusal('Enter at least two characters to search.');
    return this.#ask(browse ? { browse } : { words: query }, cursor);
  }

  /** What was added in so many days, the newest first. */
  async latest(days: number, cursor: string | null, nowMs: number): Promise<CatalogPage> {
    const range = recentTrackRange(days, nowMs);
    return range ? this.#ask({ days: range }, cursor) : failedPage('ready');
  }

  close(): void {
    this.#closing.abort();
  }

  async #ask(wish: SnapshotWish, cursor: string | null): Promise<CatalogPage> {
    if (!existsSync(this.#path)) return failedPage('missing');
    try {
      return await this.#inTurn(() => this.#thread.ask({ path: this.#path, wish, cursor }, this.#closing.signal));
    } catch {
      // The thread has ended: the catalog is larger than this computer can hold, or the application closes.
      return failedPage('unavailable');
    }
  }
}
