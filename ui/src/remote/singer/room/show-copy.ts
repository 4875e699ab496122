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
  /** As the room answered it last. */
  firstPage: readonly GuestCatalogItem[];
  lastOffset: number;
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
    if (this.#list.query !== '') void this.#look(this.#list, 'Refresh to try again.');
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
    this.#view.change({ songs: [], listed: false, nextOffset: null, searching: isSearch, message: '' });
    const { snapshot } = this.#view.current;
    if (!snapshot) return;
    if (!isSearch) return this.#showLibrary(snapshot);
    await pause(TYPING_PAUSE_MS);
    if (list !== this.#list) return;
    const { sources } = snapshot;
    const isOnline = list.query.length >= SHORTEST_ONLINE && !sources?.every((source) => source === 'local');
    await (isOnline ? this.#lookForAll(list) : this.#look(list));
    if (list === this.#list) this.#view.change({ searching: false });
  }

  async #lookForAll(list: SongList): Promise<void> {
    const begun = performance.now();
    let isSure = true;
    for (const [place, due] of LOOKS_MS.entries()) {
      const passed = performance.now() - begun;
      // On a slow line several are due at once.
      if (passed >= (LOOKS_MS[place + 1] ?? Number.POSITIVE_INFINITY)) continue;
      await pause(due - passed);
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
      const page = await this.#page(list, 0);
      if (list !== this.#list) return true;
      const { snapshot, songs, message } = this.#view.current;
      const isSure = page.items.length > 0 || page.revision === snapshot?.revision;
      if (isSure || songs.length === 0) this.#showFirstPage(page);
      if (message.startsWith(SEARCH_FAILED)) this.#view.change({ message: '' });
      // The guest has read to the end, and there the list goes on.
      if (page.nextOffset !== null && this.#view.current.nextOffset === null) {
        const last = await this.#page(list, list.lastOffset);
        if (list === this.#list) this.#showFurtherPage(list.lastOffset, last);
      }
      return isSure;
    } catch {
      // Songs in sight can still be asked for.
      if (list === this.#list && this.#view.current.songs.length === 0) {
        this.#view.change({ listed: false, message: `${SEARCH_FAILED} ${advice}` });
      }
      return true;
    }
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

  #showLibrary({ catalog: items, catalogNextOffset: nextOffset }: GuestSnapshot): void {
    this.#showFirstPage({ items, nextOffset });
  }

  #showFirstPage({ items, nextOffset }: Pick<GuestCatalogPage, 'items' | 'nextOffset'>): void {
    const list = this.#list;
    const { songs: shown, nextOffset: following, searching } = this.#view.current;
    const songs = songsAfterLook(shown, list.firstPage, items, nextOffset === null);
    if (songs.length <= items.length) list.lastOffset = 0;
    // Songs have changed their places: one may have moved to the last page that was read.
    const isMoved = !isSamePage(list.firstPage, items);
    list.firstPage = items;
    this.#view.change({
      songs,
      nextOffset: list.lastOffset === 0 ? nextOffset : following !== null && isMoved ? list.lastOffset : following,
      listed: true,
      searching: searching && songs.length === 0,
    });
  }

  #showFurtherPage(offset: number, { items, nextOffset }: GuestCatalogPage): void {
    this.#list.lastOffset = offset;
    this.#view.change({ songs: withSongs(this.#view.current.songs, items), nextOffset });
  }
}

function newList(query: string): SongList {
  return { query, firstPage: [], lastOffset: 0, look: null };
}
