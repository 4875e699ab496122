import { blacklistOf } from '../../../domain/show/allowed-versions.ts';
import type { GuestCatalogPage } from '../../../remote/guest-records.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { type CatalogPart, catalogPage } from './catalog-page.ts';
import { allSongKeys, type CatalogRow, catalogRows, withoutSongs } from './catalog-rows.ts';
import { dropOldest } from './drop-oldest.ts';
import { type GuestAccess, guestDenied } from './guest-access.ts';
import type { GuestSongs } from './guest-songs.ts';
import { libraryRecordings } from './library-recordings.ts';
import type { CandidatePage, CatalogCandidate } from './provider-search.ts';
import type { RemoteCatalog } from './remote-catalog.ts';

const MOST_SEARCHES = 40;
const LIFETIME_MS = 10 * 60_000;
/** For all pages that one answer needs. */
const DEADLINE_MS = 7_500;
/** For the first page when the host has such songs himself: the others come when the phone asks again. */
const PATIENCE_MS = 2_500;
const MOST_PAGES = 20;

/** A search as far as its guest has read it. */
interface PagedSearch {
  readonly revision: number;
  /** What else the lists hang on: with another basis there are other songs. */
  readonly basis: readonly unknown[];
  readonly expiresAt: number;
  /** The only place that the guest can go on from; null at the end. */
  readonly nextOffset: number | null;
  /** Undefined before the first page, null after the last one. */
  readonly cursor: string | null | undefined;
  /** Found and not yet shown. */
  readonly buffered: readonly CatalogRow[];
  /** Videos that wait until it is clear that nobody else has the song. */
  readonly fallback: readonly CatalogRow[];
  readonly lastPage: { readonly offset: number; readonly limit: number; readonly page: GuestCatalogPage } | null;
}

class ShowChanged extends Error {}

/**
 * Searches through Karaoke Nerds, whose catalog is read page by page. The place in it stays here, so no guest can make the
 * host read on and on by asking for a far one.
 */
export class PagedSearches {
  readonly #access: GuestAccess;
  readonly #remote: RemoteCatalog;
  readonly #songs: GuestSongs;
  readonly #searches = new Map<string, PagedSearch>();

  constructor(access: GuestAccess, remote: RemoteCatalog, songs: GuestSongs) {
    this.#access = access;
    this.#remote = remote;
    this.#songs = songs;
  }

  has(guestId: string, scope: string, query: string): boolean {
    return this.#searches.has(keyOf(guestId, scope, query));
  }

  /** An empty page when the show has changed since the search began: the guest has to begin again. */
  async page(session: unknown, part: CatalogPart, scope: string): Promise<GuestCatalogPage> {
    try {
      return await this.#page(session, part, scope);
    } catch (failure) {
      if (!(failure instanceof ShowChanged)) throw failure;
      return { revision: this.#access.state().revision, items: [], nextOffset: null };
    }
  }

  async #page(session: unknown, part: CatalogPart, scope: string): Promise<GuestCatalogPage> {
    const { offset, limit, query } = part;
    const { id } = this.#access.authenticate(session, scope);
    const key = keyOf(id, scope, query);
    const { revision } = this.#access.state();
    const basis = this.#basis();
    const before = this.#searches.get(key);
    const deadline = AbortSignal.timeout(DEADLINE_MS);
    const checkNothingChanged = () => {
      this.#access.authenticate(session, scope);
      if (this.#access.state().revision !== revision) throw new ShowChanged();
      if (!isSame(this.#basis(), basis)) throw guestDenied();
    };

    let search = this.#unfinished(before, offset, revision, basis);
    if (search === null) {
      // All are asked at a time.
      this.#remote.search.karaokeNerdsPage(query, null, deadline).catch(() => {});
      const found = await this.#remote.search.find(query, this.#access.state());
      checkNothingChanged();
      search = this.#begin(query, found, revision, basis);
    }
    const { lastPage, nextOffset } = search;
    if (lastPage?.offset === offset && lastPage.limit === limit) return lastPage.page;
    if (nextOffset !== offset) throw guestDenied();

    const isShort = offset === 0 && search.buffered.length > 0;
    const patience = isShort ? AbortSignal.any([deadline, AbortSignal.timeout(PATIENCE_MS)]) : deadline;
    try {
      // One row more than asked for tells that there is another page.
      for (let pages = 0; search.buffered.length <= limit && search.cursor !== null; pages += 1) {
        if (pages === MOST_PAGES) {
          throw new Refusal('Karaoke Nerds search is still filtering rows. Retry to continue.');
        }
        const page = await this.#remote.search.karaokeNerdsPage(query, search.cursor ?? null, patience);
        checkNothingChanged();
        search = this.#withPage(search, query, page);
      }
    } catch (failure) {
      checkNothingChanged();
      // The same question goes on from here, unless another one has been quicker.
      if (this.#searches.get(key) === before) this.#save(key, search);
      const found = [...search.buffered, ...search.fallback].slice(0, limit);
      if (offset > 0 || found.length === 0) throw failure;
      // The host's own songs need no line.
      return catalogPage(this.#remote, id, revision, part, found);
    }

    const { buffered, fallback, cursor } = search;
    const rows = cursor === null ? [...buffered, ...fallback] : buffered;
    const page = catalogPage(this.#remote, id, revision, part, rows);
    this.#save(key, {
      ...search,
      buffered: rows.slice(limit),
      fallback: cursor === null ? [] : fallback,
      nextOffset: page.nextOffset,
      lastPage: { offset, limit, page },
    });
    return page;
  }

  /** The search that the guest goes on with; null for a new one. */
  #unfinished(
    known: PagedSearch | undefined,
    offset: number,
    revision: number,
    basis: readonly unknown[],
  ): PagedSearch | null {
    const isGood = known !== undefined && known.expiresAt >= this.#access.now() && isSame(known.basis, basis);
    // The first page of this one failed before it was answered.
    const isWaiting = isGood && known.revision === revision && known.nextOffset === 0;
    if (offset === 0 && !isWaiting) return null;
    if (known && known.revision !== revision) throw new ShowChanged();
    if (!isGood) throw guestDenied();
    return known;
  }

  #begin(query: string, found: readonly CatalogCandidate[], revision: number, basis: readonly unknown[]): PagedSearch {
    const { primary, fallback } = catalogRows(this.#songs.find(query), this.#visible(found));
    const start = { expiresAt: 0, nextOffset: 0, cursor: undefined, lastPage: null };
    return { ...start, revision, basis, buffered: primary, fallback };
  }

  #withPage(search: PagedSearch, query: string, { candidates, nextCursor }: CandidatePage): PagedSearch {
    const saved = libraryRecordings(this.#songs.find(query));
    const rows = this.#visible(candidates).filter(({ recording }) => !saved.has(recording));
    return {
      ...search,
      cursor: nextCursor,
      buffered: [...search.buffered, ...rows],
      fallback: withoutSongs(search.fallback, allSongKeys(rows)),
    };
  }

  #visible(candidates: readonly CatalogCandidate[]): readonly CatalogCandidate[] {
    return this.#remote.visible(this.#access.state(), candidates, this.#access.settings());
  }

  #basis(): readonly unknown[] {
    const { showId, hostEpoch, policy } = this.#access.state();
    const settings = this.#access.settings();
    const sources = JSON.stringify(settings.sourceVisibility);
    return [showId, hostEpoch, policy, blacklistOf(settings), sources, this.#remote.scope()];
  }

  #save(key: string, search: PagedSearch): void {
    this.#searches.delete(key);
    this.#searches.set(key, { ...search, expiresAt: this.#access.now() + LIFETIME_MS });
    dropOldest(this.#searches, MOST_SEARCHES);
  }
}

function keyOf(guestId: string, scope: string, query: string): string {
  return JSON.stringify([guestId, scope, query]);
}

function isSame(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.every((part, place) => part === other[place]);
}
