import type {
  GuestCatalogItem,
  GuestCatalogPage,
  GuestSessionGrant,
  GuestSnapshot,
} from '../../../../../src/remote/guest-records.ts';
import { guestText } from '../../../../../src/remote/guest-text.ts';
import type { LiveRecord } from '../../../components/live-record.ts';
import { MOST_REPEATS, pause, pauseBeforeRepeat } from './attempts.ts';
import { GuestRefused, type GuestTransport } from './guest-transport.ts';
import type { SingerView } from './singer-view.ts';
import { isSamePage, songsAfterLook, withSongs } from './song-list.ts';

const PAGE_SIZE = 50;
const MOST_QUERY = 200;
/** Shorter queries are answered from the library alone. */
const SHORTEST_ONLINE = 2;
const TYPING_PAUSE_MS = 250;
/** From the first look at a search on: the services take their time, and by the last look they have had it. */
const LOOKS_MS = [0, 1000, 3000, 6000];
const SEARCH_FAILED = 'Could not search songs.';

/** The songs of one search, or those of the library, as far as the guest has read them. */
interface SongList {
  /** Empty for the library. */
  readonly query: string;
  /** Those that the guest has read, as the room answered them last. */
  pages: readonly GuestCatalogPage[];
  /** They were the same when they were read again. Else songs may be missing between them, or have got other ids. */
  isSettled: boolean;
  look: Promise<boolean> | null;
}

/** The guest's copy of the show, and the songs that he reads. */
export class ShowCopy {
  /** Null until the room has let the guest in. */
  guest: GuestSessionGrant | null = null;
  readonly #ask: GuestTransport;
  readonly #view: LiveRecord<SingerView>;
  /** Another one with each search: what arrives for an older one is dropped. */
  #list = newList('');
  #askedSnapshots = 0;
  /** The number of the latest one that has arrived. */
  #latestSnapshot = 0;

  constructor(ask: GuestTransport, view: LiveRecord<SingerView>) {
    this.#ask = ask;
    this.#view = view;
  }

  /** The guest is out: nothing that is still on its way counts. */
  leave(): void {
    this.#list = newList('');
    this.#askedSnapshots += 1;
    this.#latestSnapshot = this.#askedSnapshots;
    this.guest = null;
  }

  /** Waits for no search: what that finds is shown when it comes. */
  async load(): Promise<void> {
    await this.loadSnapshot();
    void this.#look(this.#list, 'Refresh to try again.');
  }

  /** Only the show, without another look at a search. Answers may overtake each other. */
  async loadSnapshot(): Promise<void> {
    this.#askedSnapshots += 1;
    const own = this.#askedSnapshots;
    let snapshot: GuestSnapshot;
    try {
      snapshot = await this.#ask('snapshot', {}, this.guest?.session);
      if (snapshot?.singerId !== this.guest?.singerId) throw new Error('That is the show of another guest.');
    } catch (error) {
      if (own < this.#latestSnapshot) return;
      throw error;
    }
    if (own < this.#latestSnapshot) return;
    this.#latestSnapshot = own;
    this.#view.change({ snapshot });
    if (this.#list.query === '') this.#showLibrary(snapshot);
  }

  /** Called with every letter: only the last of a burst reaches the room. Ends when the services have had their time. */
  async search(typed: string): Promise<void> {
    const list = newList(guestText(typed, MOST_QUERY));
    this.#list = list;
    const isSearch = list.query !== '';
    this.#view.change({
      songs: [],
      listed: false,
      nextOffset: null,
      searching: isSearch,
      growing: isSearch,
      message: '',
    });
    const { snapshot } = this.#view.current;
    if (!snapshot) return;
    if (!isSearch) return this.#showLibrary(snapshot);
    await pause(TYPING_PAUSE_MS);
    if (list !== this.#list) return;
    const { sources } = snapshot;
    const isOnline = list.query.length >= SHORTEST_ONLINE && !sources?.every((source) => source === 'local');
    await (isOnline ? this.#lookForAll(list) : this.#look(list));
    if (list === this.#list) this.#view.change({ searching: false, growing: false });
  }

  async #lookForAll(list: SongList): Promise<void> {
    const begun = performance.now();
    let isSure = true;
    for (const [place, due] of LOOKS_MS.entries()) {
      const passed = performance.now() - begun;
      // On a slow line several are due at once.
      if (passed >= (LOOKS_MS[place + 1] ?? Number.POSITIVE_INFINITY)) continue;
      await pause(Math.max(0, due - passed));
      if (list !== this.#list) return;
      isSure = await this.#look(list);
    }
    for (let repeat = 0; !isSure && list === this.#list && repeat < MOST_REPEATS; repeat += 1) {
      await pauseBeforeRepeat(repeat);
      await this.loadSnapshot().catch(() => {});
      isSure = await this.#look(list);
    }
  }

  /** One at a time. False: there is nothing, but an older host may have broken the search off as the show changed. */
  #look(list: SongList, advice = 'Check your connection.'): Promise<boolean> {
    list.look ??= this.#lookOnce(list, advice).finally(() => {
      list.look = null;
    });
    return list.look;
  }

  async #lookOnce(list: SongList, advice: string): Promise<boolean> {
    try {
      // The library's first page comes with the show.
      const isSure = list.query === '' || (await this.#lookAtFirstPage(list));
      if (isSure) await this.#lookAtFurtherPages(list);
      return isSure;
    } catch {
      // Songs in sight can still be asked for.
      if (list === this.#list && this.#view.current.songs.length === 0) {
        this.#view.change({ listed: false, message: `${SEARCH_FAILED} ${advice}` });
      }
      return true;
    }
  }

  async #lookAtFirstPage(list: SongList): Promise<boolean> {
    let page = await this.#page(list, 0);
    // A room that has forgotten the search reads on in the catalogs, and shows all videos, only for who looks again.
    const isLess = page.items.length < this.#view.current.songs.length;
    if (page.nextOffset === null && isLess) page = await this.#page(list, 0);
    if (list !== this.#list) return true;
    const { snapshot, songs, message } = this.#view.current;
    const isSure = page.items.length > 0 || page.revision === snapshot?.revision;
    if (isSure || songs.length === 0) this.#showFirstPage(page);
    if (message.startsWith(SEARCH_FAILED)) this.#view.change({ message: '' });
    return isSure;
  }

  /** Only at the last one, as long as nothing has moved. */
  async #lookAtFurtherPages(list: SongList): Promise<void> {
    const { pages, isSettled } = list;
    const last = pages.at(-1);
    if (!last || pages.length === 1) return;
    const lastNow = isSettled ? await this.#pageUnlessRefused(list, (pages.length - 1) * PAGE_SIZE) : null;
    if (lastNow && isSamePage(last, lastNow)) return;
    const answered = pages.slice(0, 1);
    for (let offset = pages[0]?.nextOffset ?? null; offset !== null && answered.length < pages.length; ) {
      const page = await this.#page(list, offset);
      answered.push(page);
      offset = page.nextOffset;
    }
    // Else another search has begun, or the guest has read on.
    if (list === this.#list && list.pages === pages) this.#showAllPages(answered);
  }

  async more(): Promise<void> {
    const list = this.#list;
    const { songs, nextOffset } = this.#view.current;
    let offset = nextOffset;
    let repeat = 0;
    while (offset !== null && this.#view.current.songs.length <= songs.length) {
      const page = await this.#pageUnlessRefused(list, offset);
      if (list !== this.#list) return;
      if (page && page.items.length > 0) {
        if (offset === 0) this.#showFirstPage(page);
        else this.#showFurtherPage(offset, page);
        offset = page.nextOffset;
      } else {
        // The room has forgotten how far it had read, or is an older one, which forgets it at each look.
        if (repeat === MOST_REPEATS) throw new Error('The search never stood still.');
        await pauseBeforeRepeat(repeat);
        repeat += 1;
        offset = 0;
      }
    }
  }

  /** Null also when the guest has begun another search. */
  async #pageUnlessRefused(list: SongList, offset: number): Promise<GuestCatalogPage | null> {
    try {
      return await this.#page(list, offset);
    } catch (error) {
      if (list !== this.#list || (error instanceof GuestRefused && offset > 0)) return null;
      throw error;
    }
  }

  #page({ query }: SongList, offset: number): Promise<GuestCatalogPage> {
    const search = query === '' ? {} : { query };
    return this.#ask('catalog', { offset, limit: PAGE_SIZE, ...search }, this.guest?.session);
  }

  #showLibrary({ revision, catalog: items, catalogNextOffset: nextOffset }: GuestSnapshot): void {
    this.#showFirstPage({ revision, items, nextOffset });
  }

  #showFirstPage(page: GuestCatalogPage): void {
    const list = this.#list;
    const [before, ...further] = list.pages;
    const { songs: shown, searching } = this.#view.current;
    const songs = songsAfterLook(shown, before?.items ?? [], page.items, page.nextOffset === null);
    list.pages = songs.length > page.items.length ? [page, ...further] : [page];
    list.isSettled &&= before !== undefined && isSamePage(before, page);
    this.#view.change({
      songs,
      nextOffset: list.pages.at(-1)?.nextOffset ?? null,
      listed: true,
      searching: searching && songs.length === 0,
    });
  }

  /** In place of those that the guest has read. */
  #showAllPages(pages: readonly GuestCatalogPage[]): void {
    const list = this.#list;
    const { songs } = this.#view.current;
    const answered = songsOf(pages);
    if (pages.some(({ revision }) => revision !== pages[0]?.revision)) {
      // What seems to be gone may have moved from one page to another meanwhile.
      this.#view.change({ songs: withSongs(songs, answered) });
      return;
    }
    const before = list.pages;
    const nextOffset = pages.at(-1)?.nextOffset ?? null;
    list.pages = pages;
    list.isSettled = pages.every((page, place) => before[place] && isSamePage(before[place], page));
    this.#view.change({ songs: songsAfterLook(songs, songsOf(before), answered, nextOffset === null), nextOffset });
  }

  #showFurtherPage(offset: number, page: GuestCatalogPage): void {
    const list = this.#list;
    const place = offset / PAGE_SIZE;
    list.pages = [...list.pages.slice(0, place), page, ...list.pages.slice(place + 1)];
    list.isSettled = false;
    const { songs } = this.#view.current;
    this.#view.change({ songs: withSongs(songs, page.items), nextOffset: page.nextOffset });
  }
}

function songsOf(pages: readonly GuestCatalogPage[]): readonly GuestCatalogItem[] {
  return pages.flatMap(({ items }) => items);
}

function newList(query: string): SongList {
  return { query, pages: [], isSettled: false, look: null };
}
