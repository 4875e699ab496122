import type {
  GuestCatalogItem,
  GuestCatalogPage,
  GuestSessionGrant,
  GuestSnapshot,
} from '../../../../../src/remote/guest-records.ts';
import { guestText } from '../../../../../src/remote/guest-text.ts';
import type { LiveRecord } from '../../../components/live-record.ts';
import { MOST_REPEATS, pause, pauseBeforeRepeat } from './attempts.ts';
import type { GuestTransport } from './guest-transport.ts';
import type { SingerView } from './singer-view.ts';

const PAGE_SIZE = 50;
const MOST_QUERY = 200;
const TYPING_PAUSE_MS = 250;

/**
 * The guest's copy of the show, and the songs that he reads. The list has to be of the same revision as the snapshot,
 * and each load and each search has a number: what arrives for an older one is dropped.
 */
export class ShowCopy {
  /** Null until the room has let the guest in. */
  guest: GuestSessionGrant | null = null;
  readonly #ask: GuestTransport;
  readonly #view: LiveRecord<SingerView>;
  #query = '';
  #firstPage: readonly GuestCatalogItem[] = [];
  /** Where the page begins that follows the last answered one. */
  #following: number | null = null;
  #latest = 0;

  constructor(ask: GuestTransport, view: LiveRecord<SingerView>) {
    this.#ask = ask;
    this.#view = view;
  }

  /** The guest is out: nothing that is still on its way counts. */
  leave(): void {
    this.#begin();
    this.guest = null;
    this.#query = '';
  }

  async load(): Promise<void> {
    const isLatest = this.#begin();
    try {
      for (let repeat = 0; ; repeat += 1) {
        const snapshot = await this.#snapshot();
        if (!isLatest()) return;
        this.#view.change({ snapshot, message: '' });
        const { revision, catalog: items, catalogNextOffset: nextOffset } = snapshot;
        const page = this.#query === '' ? { revision, items, nextOffset } : await this.#page(0);
        if (!isLatest()) return;
        if (page.revision === revision) return this.#show(page);
        if (repeat === MOST_REPEATS) throw new Error('The show never stood still.');
        await pauseBeforeRepeat(repeat);
      }
    } catch (error) {
      if (isLatest()) {
        this.#view.change({
          searching: false,
          ...(this.#query !== '' && { message: 'Could not search songs. Refresh to try again.' }),
        });
      }
      throw error;
    }
  }

  /** Called with every letter: only the last of a burst reaches the room. */
  async search(query: string): Promise<void> {
    const isLatest = this.#begin();
    this.#query = guestText(query, MOST_QUERY);
    this.#firstPage = [];
    this.#view.change({ songs: [], listed: false, nextOffset: null, searching: true, message: '' });
    await pause(TYPING_PAUSE_MS);
    if (!isLatest() || !this.#view.current.snapshot) return;
    try {
      const page = await this.#page(0);
      if (!isLatest()) return;
      const isOfSnapshot = page.revision === this.#view.current.snapshot.revision;
      // Songs are worth showing at once. None may also mean that the room broke the search off.
      if (isOfSnapshot || page.items.length > 0) this.#show(page);
      if (!isOfSnapshot) await this.load();
    } catch {
      if (isLatest())
        this.#view.change({ searching: false, message: 'Could not search songs. Check your connection.' });
    }
  }

  async more(): Promise<void> {
    for (let repeat = 0; ; repeat += 1) {
      const { nextOffset, songs } = this.#view.current;
      if (nextOffset === null) return;
      const latest = this.#latest;
      const firstPage = this.#firstPage;
      const page = await this.#furtherPage(nextOffset).catch((error) => {
        if (latest === this.#latest) throw error;
        return null;
      });
      if (!page || latest !== this.#latest) return;
      if (page.revision === this.#view.current.snapshot?.revision) {
        const known = new Set(songs.map(({ id }) => id));
        const added = page.items.filter(({ id }) => !known.has(id));
        return this.#view.change({ songs: [...songs, ...added], nextOffset: page.nextOffset, message: '' });
      }
      await pauseBeforeRepeat(repeat);
      await this.load();
      if (repeat === MOST_REPEATS || !isSamePage(firstPage, this.#firstPage)) {
        return this.#view.change({ message: 'The catalog changed; the list was refreshed.' });
      }
    }
  }

  #begin(): () => boolean {
    this.#latest += 1;
    const own = this.#latest;
    return () => own === this.#latest;
  }

  /** Only the show, without another look at the songs. */
  async loadSnapshot(): Promise<GuestSnapshot> {
    const snapshot = await this.#snapshot();
    this.#view.change({ snapshot });
    return snapshot;
  }

  async #snapshot(): Promise<GuestSnapshot> {
    const snapshot = await this.#ask('snapshot', {}, this.guest?.session);
    if (snapshot?.singerId !== this.guest?.singerId) throw new Error('That is the show of another guest.');
    return snapshot;
  }

  /** What a host searches online comes only in its order, and each refresh has begun that search anew. */
  async #furtherPage(offset: number): Promise<GuestCatalogPage> {
    while (this.#query !== '' && this.#following !== null && this.#following < offset)
      await this.#page(this.#following);
    return this.#page(offset);
  }

  async #page(offset: number): Promise<GuestCatalogPage> {
    const query = this.#query === '' ? {} : { query: this.#query };
    const page = await this.#ask('catalog', { offset, limit: PAGE_SIZE, ...query }, this.guest?.session);
    this.#following = page.nextOffset;
    return page;
  }

  /** While the first page stays the same, so do the pages that the guest has added to it. */
  #show({ items, nextOffset }: GuestCatalogPage): void {
    const { current } = this.#view;
    const further = isSamePage(this.#firstPage, items) ? current.songs.slice(items.length) : [];
    this.#firstPage = items;
    this.#view.change({
      songs: [...items, ...further],
      nextOffset: further.length > 0 ? current.nextOffset : nextOffset,
      listed: true,
      searching: false,
    });
  }
}

/** What was found online has another id after each search. */
function isSamePage(one: readonly GuestCatalogItem[], other: readonly GuestCatalogItem[]): boolean {
  return one.length === other.length && one.every((song, place) => isSameSong(song, other[place]));
}

function isSameSong(one: GuestCatalogItem, other: GuestCatalogItem | undefined): boolean {
  const isSameRecording =
    one.id === other?.id || (one.recordingId !== undefined && one.recordingId === other?.recordingId);
  return isSameRecording && one.title === other?.title && one.artist === other?.artist;
}
