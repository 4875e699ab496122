import { blacklistOf } from '../../../domain/show/allowed-versions.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import type { GuestCatalogPage } from '../../../remote/guest-records.ts';
import { beforeAbort } from '../../../shared/before-abort.ts';
import { remembered } from '../../../shared/remembered.ts';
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
  /** So many of them stand before the videos that he hasn't seen. */
  songs: number;
  /** So many of them may be shown. The others only tell that there are more. */
  ready: number;
  /** So many of them he has seen; null before his first look was answered. */
  seen: number | null;
  /** The only places where he can go on. */
  readonly offsets: Set<number>;
  /** Of Karaoke Nerds, which is read as far as he reads: nobody can make the host read on by asking for a far place. */
  pages: number;
  /** The one of these pages that his last look in vain has waited for. */
  latePage: number;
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
    const known = this.#searches.all(id)?.get(query);
    if (offset > 0 && !known?.offsets.has(offset)) throw guestDenied();
    const search = known ?? newSearch();
    this.#searches.keep(id, query, search);

    const isMore = offset > 0 && offset >= (search.seen ?? 0);
    const tooLong = AbortSignal.timeout(isMore ? PATIENCE_FOR_MORE_MS : PATIENCE_MS);
    let coming = this.#follow(id, search, part);
    while (coming !== null && !tooLong.aborted) {
      await beforeAbort(coming, tooLong).catch(() => {});
      this.#access.authenticate(session, scope);
      coming = this.#follow(id, search, part);
    }
    if (coming !== null) {
      // Videos don't wait for ever, and whoever was told that there are more songs gets some.
      if (isMore || search.latePage === search.pages) search.ready = search.rows.length;
      search.latePage = search.pages;
    }
    const end = offset + limit;
    const rows = search.rows.slice(offset, search.ready < end ? search.ready : end + 1);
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
      this.#merge(query, search, most, [...found.answers, ...pages.answers]);
      // Videos come after the last page. Without any songs they don't wait for the first one.
      const leadsOn = (pages.answers.length > 0 || search.songs > 0) && (pages.hasNext || pages.coming.length > 0);
      search.ready = leadsOn ? Math.max(search.songs, search.seen ?? 0) : search.rows.length;
      // Each half-typed word is a search: only who looks again wants more than its first page.
      if (search.seen === null) return allOf([...pages.coming, ...found.coming]);
      const isFull = search.ready >= end && search.rows.length > end;
      if (search.ready === most || !pages.hasNext) return isFull ? null : allOf(pages.coming);
      search.pages += 1;
    }
  }

  #merge(query: string, search: PagedSearch, most: number, answers: readonly (readonly CatalogCandidate[])[]): void {
    const state = this.#access.state();
    const settings = this.#access.settings();
    const saved = this.#songs.find(query);
    const basis = [
      most,
      nameOf(saved),
      nameOf(state.versions),
      state.policy,
      blacklistOf(settings),
      this.#remote.scope(),
      ...answers,
    ];
    if (isSame(basis, search.basis)) return;
    // What was found stays found, also when its service is just being asked anew.
    const found = new Set([...answers.flat(), ...search.rows.filter(isCandidate)]);
    const candidates = this.#remote.visible(state, [...found], settings);
    const { kept, songs, videos } = catalogRows(saved, candidates, search.rows.slice(0, search.seen ?? 0), most);
    search.rows = [...songs.slice(0, most), ...videos].slice(0, most);
    search.songs = Math.min(songs.length, most);
    if (search.seen !== null) search.seen = kept;
    search.basis = basis;
  }
}

function newSearch(): PagedSearch {
  return { rows: [], basis: [], songs: 0, ready: 0, seen: null, offsets: new Set([0]), pages: 1, latePage: 0 };
}

/** Tells lists apart without keeping them: each is as long as the library, and a search outlives many. */
const nameOf = remembered((_list: readonly LibraryVersion[]) => Symbol());

function allOf(coming: readonly Promise<void>[]): Promise<unknown> | null {
  return coming.length === 0 ? null : Promise.all(coming);
}

function isSame(one: readonly unknown[], other: readonly unknown[]): boolean {
  return one.length === other.length && one.every((part, place) => part === other[place]);
}
