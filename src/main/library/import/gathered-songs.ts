import { dayAddedAt } from '../added-day.ts';
import { readImportedVideoReleaseDate } from './release-date.ts';

/** A file whose content is new to the library, or that of a song which has lost its file. */
export interface HashedSong {
  /** For the host. */
  readonly name: string;
  readonly path: string;
  readonly fingerprint: string;
  /** As `ImportLibrary.lostPath` gave it. */
  readonly lostPath: string | null;
  readonly importDirectory: string | null;
  /** For a video that was made from other files of the host. */
  readonly madeFrom: {
    readonly sourcePath: string;
    /** Its name tells title and artist. */
    readonly metadataPath: string;
  } | null;
}

export interface DatedSong extends HashedSong {
  /** Days are written YYYY-MM-DD. */
  readonly releaseDate: string | null;
  readonly addedDate: string | null;
}

const READERS = 2;
/** Reading the dates of a file takes a moment, unless its drive or ffprobe hangs. */
const LAST_READING_MS = 500;
/** Saving may take this part of the time that an import takes. */
const SAVING_SHARE = 0.1;
/** Each time the windows get a longer library, which they filter and sort anew. */
const LEAST_PAUSE_MS = 1000;

/**
 * Songs on their way into the library. Saving costs more the larger the library is, whether it is one song or a hundred:
 * so they wait for each other. Their dates are read while the next files are hashed.
 */
export class GatheredSongs {
  readonly #save: (songs: readonly DatedSong[]) => void;
  readonly #startedAt = performance.now();
  readonly #reading = new Set<Promise<void>>();
  readonly #readingEnds = new AbortController();
  /** In the order in which they were hashed. */
  #songs: { readonly song: HashedSong; dated: DatedSong | null }[] = [];
  #savedAt = performance.now();
  #savingMs = 0;
  #lastSaveMs = 0;

  /** `save` never fails. */
  constructor(save: (songs: readonly DatedSong[]) => void) {
    this.#save = save;
  }

  /** Waits only while too many files are being read. */
  async add(song: HashedSong): Promise<void> {
    // Songs that are saved together come from the same folder.
    if (this.#songs[0] && this.#songs[0].song.importDirectory !== song.importDirectory) await this.saveAll();
    const entry = { song, dated: null as DatedSong | null };
    this.#songs.push(entry);
    const reading = readDates(song, this.#readingEnds.signal).then((dated) => {
      entry.dated = dated;
      this.#reading.delete(reading);
    });
    this.#reading.add(reading);
    if (this.#reading.size >= READERS) await Promise.race(this.#reading);
    this.saveWhenDue();
  }

  saveWhenDue(): void {
    const now = performance.now();
    const share = (this.#savingMs + this.#lastSaveMs) / (now - this.#startedAt);
    if (now - this.#savedAt >= LEAST_PAUSE_MS && share <= SAVING_SHARE) this.#saveDated();
  }

  /** For a host who doesn't want to wait: dates that don't come soon are left out. */
  hurry(): void {
    setTimeout(() => this.#readingEnds.abort(), LAST_READING_MS);
  }

  async saveAll(): Promise<void> {
    await Promise.all(this.#reading);
    this.#saveDated();
  }

  #saveDated(): void {
    const waiting = this.#songs.findIndex(({ dated }) => dated === null);
    const ready = this.#songs.splice(0, waiting < 0 ? this.#songs.length : waiting);
    if (ready.length === 0) return;
    const startedAt = performance.now();
    this.#save(ready.flatMap(({ dated }) => dated ?? []));
    this.#savedAt = performance.now();
    this.#lastSaveMs = this.#savedAt - startedAt;
    this.#savingMs += this.#lastSaveMs;
  }
}

async function readDates(song: HashedSong, signal: AbortSignal): Promise<DatedSong> {
  // A known song keeps its own.
  if (song.lostPath !== null) return { ...song, releaseDate: null, addedDate: null };
  const [releaseDate, addedDate] = await Promise.all([
    readImportedVideoReleaseDate(song.path, signal),
    dayAddedAt(song.path),
  ]);
  return { ...song, releaseDate, addedDate };
}
