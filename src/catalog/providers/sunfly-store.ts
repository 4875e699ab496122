/*
 * Searches in two steps: one request for the products, then one for the page of each, with the
 * parsing of both left to a worker thread. Answers are kept at two levels, searches by their words
 * and details by their product, so a new search can use pages that an earlier one has read.
 * Trouble comes back as a word in place of the songs, and a detail that can't be had leaves gaps
 * in its song.
 */
import type { ProviderCatalogSong } from '../../domain/library/online-songs.ts';
import { ReadyThread } from '../../machine/ready-thread.ts';
import { troubleOf } from '../../machine/service-trouble.ts';
import { beforeAbort } from '../../shared/before-abort.ts';
import type { ServiceTrouble } from '../../shared/service-trouble.ts';
import { KeptAnswers } from './kept-answers.ts';
import { readCatalogText } from './read-service.ts';
import type { SunflyDetail, SunflyProduct } from './sunfly-product.ts';
import type { StoreAnswer, StoreOrder } from './sunfly-product-worker.ts';

const LARGEST_REPLY = 512 * 1024;
const LONGEST_MS = 15_000;
const MOST_AT_ONCE = 4;
const MINUTE_MS = 60_000;

export type StoreSearch = readonly ProviderCatalogSong[] | ServiceTrouble | 'busy';

/** A busy store is asked again at once. */
const lifetimeOf = (found: StoreSearch) => {
  if (found === 'busy') return 0;
  // Words stand for trouble and are kept for one minute. Songs are kept for five, an empty list as
  // well.
  return (typeof found === 'string' ? 1 : 5) * MINUTE_MS;
};

/** The public store of Sunfly: its first products for a title, and what their own pages say of them. */
export class SunflyStore {
  readonly #origin: string;
  /** Replies and pages are read there. */
  readonly #thread = new ReadyThread<StoreOrder, StoreAnswer>(
    new URL('./sunfly-product-worker.ts', import.meta.url),
    MINUTE_MS,
  );
  readonly #searches = new KeptAnswers<StoreSearch>(32, lifetimeOf);
  /**
   * A detail is kept for a day, a missing one for a minute, so that a passing failure doesn't hide
   * the artist for long.
   */
  readonly #details = new KeptAnswers<SunflyDetail | null>(128, (found) => (found ? 24 * 60 : 1) * MINUTE_MS);
  /**
   * Counts the searches under way, not the requests for pages.
   */
  #running = 0;

  constructor(origin: string) {
    this.#origin = origin;
  }

  async search(query: string): Promise<StoreSearch> {
    const words = query.normalize('NFKC').trim();
    // Spellings that differ only in case share one answer. The limit is tested inside the
    // callback, so it concerns searches that must be made anew. No await stands between the test
    // and the increment in #searchAnew, so two searches can't take the same last place.
    return this.#searches.get(words.toLowerCase(), async () =>
      this.#running < MOST_AT_ONCE ? this.#searchAnew(words) : 'busy',
    );
  }

  async #searchAnew(words: string): Promise<StoreSearch> {
    this.#running += 1;
    // One limit for the whole search, the pages included.
    const signal = AbortSignal.timeout(LONGEST_MS);
    try {
      const products = await this.#findProducts(words, signal);
      const songs: ProviderCatalogSong[] = [];
      // Two pages at a time.
      for (let place = 0; place < products.length; place += 2) {
        const pair = products.slice(place, place + 2);
        // Five products are read as two, two and one, and keep the order of the reply. The page
        // requests don't get this signal: when time runs out, the search stops waiting for them,
        // but they may still finish and be kept.
        songs.push(...(await beforeAbort(Promise.all(pair.map((product) => this.#songOf(product))), signal)));
      }
      return songs;
    } catch (error) {
      // The signal is asked first, because after an abort the error may be of any kind.
      return signal.aborted ? 'timed-out' : troubleOf(error);
    } finally {
      // Without this, four failed searches would leave the store busy for good.
      this.#running -= 1;
    }
  }

  async #findProducts(words: string, signal: AbortSignal): Promise<readonly SunflyProduct[]> {
    // "sf12345" is asked for as the sku "SF12345", and parseProducts then insists that each entry
    // carries it. Other words go to the store's own text search.
    const sku = /^SF\d{4,12}$/i.test(words) ? words.toUpperCase() : null;
    const query = new URLSearchParams({ per_page: '5', page: '1', ...(sku ? { sku } : { search: words }) });
    const reply = await readCatalogText({
      address: `${this.#origin}/wp-json/wc/store/v1/products?${query}`,
      types: ['application/json'],
      largest: LARGEST_REPLY,
      signal,
    });
    // The type covers the answers to both kinds of order; one with a `reply` is answered by
    // parseProducts, hence with a list.
    return (await this.#thread.ask({ origin: this.#origin, reply, sku }, signal)) as readonly SunflyProduct[];
  }

  async #songOf(product: SunflyProduct): Promise<ProviderCatalogSong> {
    const { id, sku, title, url } = product;
    // The whole product is the key, so a changed title or address has its page read anew.
    const detail = await this.#details.get(JSON.stringify(product), () => this.#readDetail(product));
    // The prefix keeps these ids apart from the bare numbers of the Sunfly list, which has the
    // same provider.
    return {
      provider: 'sunfly',
      id: `store:${id}`,
      providerSku: sku,
      title,
      webUrl: url,
      playbackAvailable: false,
      ...(detail ?? { artist: null, durationSeconds: null, language: null }),
    };
  }

  /** In its own time: another search may wait for it, too. A song without its page's word is shown all the same. */
  async #readDetail(product: SunflyProduct): Promise<SunflyDetail | null> {
    const signal = AbortSignal.timeout(LONGEST_MS);
    try {
      const page = await readCatalogText({
        address: product.url,
        types: ['text/html'],
        largest: LARGEST_REPLY,
        signal,
      });
      return (await this.#thread.ask({ origin: this.#origin, page, product }, signal)) as SunflyDetail | null;
    } catch {
      // Timeouts, too, end as null, which #details keeps only for a minute.
      return null;
    }
  }
}
