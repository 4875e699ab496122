import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises';
import type { SharedSong } from '../../../../catalog/community/shared-answers.ts';
import type { BrowseCatalog } from '../../../../catalog/community/shared-catalog.ts';
import { brandNames } from '../../../../domain/library/catalog-browse.ts';
import { karaokeBrand } from '../../../../domain/library/karaoke-brands.ts';
import { Refusal } from '../../../../shared/refusal.ts';

/** What the host wants to have on the disk, whoever asks for it. */
export interface BatchSelection {
  readonly brands: readonly string[];
  readonly artists: readonly string[];
}

export interface BatchPlan {
  readonly songs: readonly SharedSong[];
  /** Songs with several recordings of which nobody knows the newest. */
  readonly unresolved: number;
  /** Brands and artists that the catalog doesn't have. */
  readonly unmatched: number;
}

export interface PlanPorts {
  readonly browse: BrowseCatalog;
  /** When a video was uploaded, as its page says; null: it doesn't. */
  uploadDay(videoId: string, signal: AbortSignal): Promise<string | null>;
  readonly signal: AbortSignal;
  /** Between two pages: the catalog serves others, too. */
  readonly pauseMs: number;
}

const CHOSEN_AT_ONCE = 1000;
const MOST_PAGES = 250;
const MOST_DAYS_ASKED = 50;

/** Every recording of the brands, and of each song of the artists the newest one. Refuses with its sentence. */
export async function planBatch({ brands, artists }: BatchSelection, ports: PlanPorts): Promise<BatchPlan> {
  const { signal } = ports;
  const planned = new Map<string, SharedSong>();
  const ofArtists = new Map<string, Recordings>();
  const add = (song: SharedSong) => void planned.set(song.youtubeId, song);
  const readAll = createReader(ports);
  let unmatched = 0;
  for (const written of new Map(brands.map((name) => [karaokeBrand(name)?.code ?? name, name])).values()) {
    let isThere = false;
    for (const brand of brandNames(written)) isThere ||= await readAll({ brand }, add);
    if (!isThere) unmatched += 1;
  }
  for (const artist of artists) {
    // Sorted out page by page: all at once, tens of thousands would hold up the show.
    const isThere = await readAll({ artist }, (song) => {
      const key = songKey(song);
      ofArtists.set(key, (ofArtists.get(key) ?? new Map()).set(song.youtubeId, song));
    });
    if (!isThere) unmatched += 1;
  }

  const undated = [...ofArtists.values()].filter(isUnresolved).flatMap((recordings) => [...recordings.values()]);
  const asked = undated.filter((song) => dayOf(song) === null).sort((one, other) => (isFirst(one, other) ? -1 : 1));
  for (const song of asked.slice(0, MOST_DAYS_ASKED)) {
    // Only its song stays without a date.
    const uploadDate = await ports.uploadDay(song.youtubeId, signal).catch(() => null);
    signal.throwIfAborted();
    ofArtists.get(songKey(song))?.set(song.youtubeId, { ...song, uploadDate });
  }
  let unresolved = 0;
  await nextTurn();
  for (const [index, key] of [...ofArtists.keys()].sort().entries()) {
    if (index % CHOSEN_AT_ONCE === 0) await nextTurn();
    const recordings = ofArtists.get(key) ?? new Map();
    if (isUnresolved(recordings)) unresolved += 1;
    else add(newestOf(recordings));
  }
  return { songs: [...planned.values()], unresolved, unmatched };
}

/** Of one song, by their ids. */
type Recordings = Map<string, SharedSong>;

function isUnresolved(recordings: Recordings): boolean {
  return recordings.size > 1 && recordings.values().some((song) => dayOf(song) === null);
}

function newestOf(recordings: Recordings): SharedSong {
  return recordings.values().reduce((best, song) => {
    const [day, latest] = [dayOf(song) ?? '', dayOf(best) ?? ''];
    return day > latest || (day === latest && isFirst(song, best)) ? song : best;
  });
}

function isFirst(one: SharedSong, other: SharedSong): boolean {
  return one.youtubeId < other.youtubeId;
}

/** Reads all pages of an artist or a brand. False: there is nothing of it. All of them must be of the same catalog. */
function createReader({ browse, signal, pauseMs }: PlanPorts) {
  let pages = 0;
  let revision: string | null = null;
  return async (filter: Parameters<BrowseCatalog>[0], take: (song: SharedSong) => void): Promise<boolean> => {
    let isThere = false;
    let cursor: string | null = null;
    do {
      if (pages === MOST_PAGES) {
        throw new Refusal('This batch is too large. Choose fewer brands or artists and try again.');
      }
      if (pages > 0) await wait(pauseMs, null, { signal });
      pages += 1;
      const page: Awaited<ReturnType<BrowseCatalog>> = await browse(filter, cursor, signal);
      signal.throwIfAborted();
      if (typeof page === 'string' || page.revision === null) {
        throw new Refusal('The shared Karaoke Nerds catalog is unavailable. Try again when it reconnects.');
      }
      if (page.revision !== (revision ?? page.revision)) {
        throw new Refusal('The Karaoke Nerds catalog changed during planning. Try the batch again.');
      }
      if (page.nextCursor !== null && (page.items.length === 0 || page.nextCursor === cursor)) {
        throw new Refusal('The Karaoke Nerds catalog returned an incomplete page. Try again.');
      }
      page.items.forEach(take);
      isThere ||= page.items.length > 0;
      ({ revision, nextCursor: cursor } = page);
    } while (cursor !== null);
    return isThere;
  };
}

function dayOf({ publicationDate, uploadDate }: SharedSong): string | null {
  return publicationDate ?? uploadDate;
}

function songKey({ artist, title }: SharedSong): string {
  const key = [artist, title].map((text) => text.normalize('NFC').trim().replace(/\s+/g, ' ').toLowerCase());
  if (key.includes('')) throw new Refusal('Video ID, artist and title are required.');
  return JSON.stringify(key);
}
