import { blacklistOf } from '../../../domain/show/allowed-versions.ts';
import type { GuestCatalogPage } from '../../../remote/guest-records.ts';
import { beforeAbort } from '../../../shared/before-abort.ts';
import { type CatalogPart, catalogPage } from './catalog-page.ts';
import { type CatalogRow, catalogRows, isCandidate } from './catalog-rows.ts';
import { type GuestAccess, guestDenied } from './guest-access.ts';
import type { GuestSongs } from './guest-songs.ts';
import { KeptForGuests } from './kept-for-guests.ts';
import type { CatalogCandidate } from './provider-search.ts';
import type { RemoteCatalog } from './remote-catalog.ts';

/** Of each guest: his phone shows one. */
const MOST_SEARCHES = 3;
/** The host's own songs don't wait longer for those of the services, which are there when the phone looks again. */
const PATIENCE_MS = 400;
/** "Load more songs" holds up nothing else. A page that isn't full would be the last one until the phone looks again. */
const PATIENCE_FOR_MORE_MS = 3_000;

/** What one guest sees of a search, which goes on whatever becomes of the show meanwhile. */
interface PagedSearch {
  /** In the order in which he sees them, as far as the next page. */
  rows: readonly CatalogRow[];
  /** What they were made of. */
  basis: readonly unknown[];
  /** So many of them he has seen; null before his first look was answered. */
  seen: number | null;
  /** The only places where he can go on. */
  readonly offsets: Set<number>;
  /** Of Karaoke Nerds, which is read as far as he reads: nobody can make the host read on by asking for a far place. */
  pages: number;
}

/** What guests look for in the library and at the services, a page at a time. */
export class PagedSearches {
  readonly #access: GuestAccess;
  readonly #remote: RemoteCatalog;
  readonly #songs: GuestSongs;
  readonly #searches: KeptForGuests<PagedSearch>;

  constructor(access: GuestAccess, remote: RemoteCatalog, songs: GuestSongs) {
    this.#access = access;
    this.#remote = remote;
    this.#songs = songs;
    this.#searches = new KeptForGuests(MOST_SEARCHES, access.now);
  }

  /** What is known by now, or in a moment. Phones look again for the rest. `id`: of the guest whose session it is. */
  async page(session: unknown, id: string, part: CatalogPart, scope: string): Promise<GuestCatalogPage> {
    const { offset, limit, query } = part;
    const name = JSON.stringify([scope, query]);
    const known = this.#searches.all(id)?.get(name);
    if (offset > 0 && !known?.offsets.has(offset)) throw guestDenied();
    const search = known ?? { rows: [], basis: [], seen: null, offsets: new Set([0]), pages: 1 };
    this.#searches.keep(id, name, search);

    const isMore = offset > 0 && offset >= (search.seen ?? 0);
    const tooLong = AbortSignal.timeout(isMore ? PATIENCE_FOR_MORE_MS : PATIENCE_MS);
    let coming = this.#follow(id, search, part);
    while (coming !== null && !tooLong.aborted) {
      await beforeAbort(coming, tooLong).catch(() => {});
      this.#access.authenticate(session, scope);
      coming = this.#follow(id, search, part);
    }
    const rows = search.rows.slice(offset, offset + limit + 1);
    const page = catalogPage(this.#remote, id, this.#access.state().revision, part, rows);
    search.seen = Math.max(search.seen ?? 0, offset + page.items.length);
    if (page.nextOffset !== null) search.offsets.add(page.nextOffset);
    return page;
  }

  /** Brings the list up to date, and asks the services for what is missing. Gives what this look waits for, if anything. */
  #follow(guestId: string, search: PagedSearch, { offset, limit, query }: CatalogPart): Promise<unknown> | null {
    const state = this.#access.state();
    const services = this.#remote.search;
    const end = offset + limit;
    // A row more than the next page tells that "Load more songs" is to be there on it, too.
    const most = Math.max(search.seen ?? 0, end) + limit + 1;
    const found = services.find(guestId, query, state);
    for (;;) {
      const pages = services.findInPages(guestId, query, state, search.pages);
      this.#merge(query, search, most, [...pages.answers, ...found.answers]);
      // Each half-typed word is a search: only who looks again wants more than its first page.
      if (search.seen === null) return allOf([...pages.coming, ...found.coming]);
      if (search.rows.length === most || !pages.hasNext) return search.rows.length > end ? null : allOf(pages.coming);
      search.pages += 1;
    }
  }

  #merge(query: string, search: PagedSearch, most: number, answers: readonly (readonly CatalogCandidate[])[]): void {
    const state = this.#access.state();
    const settings = this.#access.settings();
    const saved = this.#songs.find(query);
    const basis = [most, saved, state.versions, state.policy, blacklistOf(settings), this.#remote.scope(), ...answers];
    if (isSame(basis, search.basis)) return;
    // What was found stays found, also when its service is just being asked anew.
    const found = new Set([...answers.flat(), ...search.rows.filter(isCandidate)]);
    const candidates = this.#remote.visible(state, [...found], settings);
    search.rows = catalogRows(saved, candidates, search.rows.slice(0, search.seen ?? 0)).slice(0, most);
    search.basis = basis;
  }
}

function allOf(coming: readonly Promise<void>[]): Promise<unknown> | null {
  return coming.length === 0 ? null : Promise.all(coming);
}

function isSame(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.length === other.length && one.every((part, place) => part === other[place]);
}
