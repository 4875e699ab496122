/*
 * Runs one import: takes candidates one at a time, refuses, hashes or converts each, and keeps a
 * result row and running counts. Hashed videos go to `GatheredSongs`, which hands them to
 * `#commit` in groups, so their rows may come after those of later files. Pairs wait until the
 * scan has ended and the gathered videos are saved. `#progress` is replaced at each change and not
 * altered in place, so a snapshot that was handed out stays as it was. One abort signal reaches
 * the scan, the hash, the pause between tries and the conversion.
 */
import { setTimeout as delay } from 'node:timers/promises';
import type { ImportJobProgress, ImportPhase, ImportResultPage, ImportResultRow } from '../../../bridges/library.ts';
import type { MetadataFormat } from '../../../domain/settings/vocabularies.ts';
import { beforeAbort } from '../../../shared/before-abort.ts';
import type { BackdropChoice } from '../lyric-pairs/lyric-backdrop.ts';
import { isPairTrack } from '../lyric-pairs/pair-tracks.ts';
import { type DatedSong, GatheredSongs } from './gathered-songs.ts';
import { hashImportFile, ImportCancelled, ImportFileError } from './hash-import-file.ts';
import { candidates, type ImportCandidate, type ReportScan } from './import-candidates.ts';
import {
  failureMessage,
  KaraokeImportFileError,
  MADE_FROM_PAIR,
  SAVE_FAILED,
  unreadableName,
} from './import-failure.ts';

/** How file names are read. */
export interface MetadataParsing {
  readonly metadataTemplates: readonly string[];
  readonly metadataFormat: MetadataFormat;
}

/** The preferences that count for an import, as they were when it began. */
export type ImportSettings = MetadataParsing & BackdropChoice;

export interface ImportCommitOutcome {
  readonly outcome: 'imported' | 'duplicate' | 'failed';
  readonly needsReview: boolean;
}

export interface CommittedSong extends ImportCommitOutcome {
  /** A song plays this file from now on: a new one, or a known one that had lost its own. */
  readonly isPlayed: boolean;
}

/** Makes a pair of lyrics and audio into a video and brings that into the library. */
export interface ImportConversion {
  /** Without their dots. */
  readonly selectedExtensions: readonly string[];
  /** Fails with a `KaraokeImportFileError` for the host. */
  convert(file: ConvertibleFile, signal: AbortSignal): Promise<ImportCommitOutcome>;
}

export interface ConvertibleFile {
  readonly path: string;
  readonly importDirectory: string | null;
  readonly settings: ImportSettings;
}

/** What an import needs of the show. */
export interface ImportLibrary {
  /** Whether the library has a song with this content. */
  isKnown(fingerprint: string): boolean;
  /** Where the known song with this content had its file, which is gone; null in all other cases. */
  lostPath(fingerprint: string): Promise<string | null>;
  /** Brings songs into the library together; gives an outcome for each. */
  commit(songs: readonly DatedSong[], parsing: MetadataParsing): readonly CommittedSong[];
  reportFault(error: unknown): void;
}

export interface ImportPorts extends ImportLibrary {
  publish(progress: ImportJobProgress): void;
  /**
   * Null where pairs can't be converted: no extension counts as convertible then.
   */
  readonly conversion: ImportConversion | null;
}

const CHANGED_RETRY_MS = [100, 250];
/**
 * 'cancelling' still counts as active, for `run` has rows to write until it publishes the final
 * phase.
 */
const ACTIVE_PHASES: readonly ImportPhase[] = ['scanning', 'hashing', 'cancelling'];

/** One import from its first file to its last. Its progress and results stay readable when it has ended. */
export class ImportBatch {
  readonly #ports: ImportPorts;
  readonly #settings: ImportSettings;
  readonly #cancellation = new AbortController();
  readonly #songs: GatheredSongs;
  /**
   * Rows are added at the end and never moved, so an offset that `page` gave stays valid while the
   * import goes on.
   */
  readonly #rows: ImportResultRow[] = [];
  #progress: ImportJobProgress;

  constructor(jobId: string, settings: ImportSettings, ports: ImportPorts) {
    this.#ports = ports;
    this.#settings = settings;
    this.#songs = new GatheredSongs((songs) => this.#commit(songs));
    this.#progress = {
      jobId,
      phase: 'scanning',
      discovered: 0,
      processed: 0,
      imported: 0,
      duplicates: 0,
      failed: 0,
      cancelled: 0,
      needsReview: 0,
      directoriesScanned: 0,
      skippedUnsupported: 0,
      current: null,
    };
  }

  get progress(): ImportJobProgress {
    return this.#progress;
  }

  get active(): boolean {
    return ACTIVE_PHASES.includes(this.#progress.phase);
  }

  cancel(): void {
    if (this.#cancellation.signal.aborted) return;
    this.#cancellation.abort();
    // Songs that are hashed already are still saved after a cancellation, and `run` waits for
    // them.
    this.#songs.hurry();
    this.#publish({ phase: 'cancelling' });
  }

  page(offset: number, limit: number): ImportResultPage {
    const items = this.#rows.slice(offset, offset + limit);
    // With 30 rows, offset 25 and limit 25 give 5 items, an end of 30 and no next page; an offset
    // of 40 gives no items and no next page either.
    const end = offset + items.length;
    const total = this.#rows.length;
    return { items, offset, nextOffset: end < total ? end : null, total };
  }

  /** Never fails: how it ended is in the progress. */
  async run(kind: 'files' | 'folder', paths: readonly string[]): Promise<void> {
    const { signal } = this.#cancellation;
    // `candidates` compares with what `extname` gives, which has the dot.
    const lyricPairs = (this.#ports.conversion?.selectedExtensions ?? []).map((extension) => `.${extension}`);
    let phase: ImportPhase = 'completed';
    /** What plays as it is comes first: each of these may take minutes. */
    const conversions: ImportCandidate[] = [];
    try {
      for await (const candidate of candidates(kind, paths, signal, this.#scanned, lyricPairs)) {
        // Not published by itself: the next `#publish` carries the count along.
        this.#progress = { ...this.#progress, discovered: this.#progress.discovered + 1 };
        if (candidate.convert) conversions.push(candidate);
        else await this.#process(candidate);
      }
      // Videos still being gathered would otherwise wait behind the conversions.
      await this.#songs.saveAll();
      // Popping from the reversed list keeps the order of the scan, and takes a candidate off
      // before its work begins. After a cancellation the list thus holds just those that never
      // began; the one under way gets its row from `#process`.
      conversions.reverse();
      for (let next = conversions.pop(); next; next = conversions.pop()) await this.#process(next);
    } catch (error) {
      phase = 'failed';
      // A cancellation arrives here as an error too, and is no fault.
      if (!signal.aborted) this.#ports.reportFault(error);
    }
    // An error may have skipped the save above, and what was hashed still gets its rows.
    await this.#songs.saveAll();
    if (signal.aborted) for (const candidate of conversions) this.#addCancelled(candidate);
    this.#publish({ phase: signal.aborted ? 'cancelled' : phase, current: null });
  }

  /**
   * An arrow function, since `candidates` calls it without its object.
   */
  readonly #scanned: ReportScan = (event, name) => {
    const { directoriesScanned, skippedUnsupported } = this.#progress;
    if (event === 'unsupported') this.#publish({ skippedUnsupported: skippedUnsupported + 1 });
    else this.#publish({ directoriesScanned: directoriesScanned + 1, current: { name, bytesRead: 0, bytesTotal: 0 } });
  };

  async #process(candidate: ImportCandidate): Promise<void> {
    const { path, name, kind, convert } = candidate;
    const { signal } = this.#cancellation;
    if (candidate.error) {
      // The scan has refused it already, so nothing is hashed. A name that can't be read explains
      // more than its kind does.
      const message = unreadableName(path) ?? this.#refusal(kind);
      return this.#publishRow({ name, kind, outcome: 'failed', needsReview: false, message });
    }
    const current = { name, bytesRead: 0, bytesTotal: 0, ...(convert && { converting: true as const }) };
    this.#publish({ phase: 'hashing', current });
    try {
      // Thrown inside the `try`, so that the candidate still gets its row as cancelled.
      if (signal.aborted) throw new ImportCancelled();
      if (convert) await this.#convert(candidate);
      else await this.#importVideo(candidate);
    } catch (error) {
      const isExpected = error instanceof ImportFileError || error instanceof KaraokeImportFileError;
      // The signal decides and not the error: a conversion that is stopped may throw an error of
      // its own.
      if (signal.aborted) {
        // What was hashed before it has its results first.
        await this.#songs.saveAll();
        this.#addCancelled(candidate);
      } else {
        if (!isExpected) this.#ports.reportFault(error);
        const message = unreadableName(path) ?? failureMessage(error);
        this.#addRow({ name, kind, needsReview: false, outcome: 'failed', message });
      }
    }
    // Ends the loop in `run`, also when the file was finished although the signal came meanwhile;
    // its row then keeps the real outcome.
    if (signal.aborted) throw new ImportCancelled();
    this.#publish({ phase: 'scanning', current: null });
  }

  #refusal(kind: 'file' | 'directory'): string {
    if (kind === 'directory') return 'The directory could not be read.';
    return this.#ports.conversion ? 'Choose a supported video or karaoke lyric file.' : 'Choose an MP4 video file.';
  }

  async #convert({ path, name, importDirectory }: ImportCandidate): Promise<void> {
    const { conversion } = this.#ports;
    if (conversion === null) throw new Error('There is no conversion for this file.');
    const file: ConvertibleFile = { path, importDirectory, settings: this.#settings };
    this.#addOutcome(name, await conversion.convert(file, this.#cancellation.signal));
  }

  async #importVideo({ path, name, importDirectory }: ImportCandidate): Promise<void> {
    const fingerprint = await this.#hash(path, name);
    const lostPath = await this.#ports.lostPath(fingerprint);
    // A known song whose file is gone has a lost path and goes on to `add` with its new place. It
    // is a duplicate at once only when its file is still there.
    if (lostPath === null && this.#ports.isKnown(fingerprint)) {
      this.#addOutcome(name, { outcome: 'duplicate', needsReview: false });
    } else if (lostPath === null && (await isPairTrack(path, fingerprint))) {
      throw new KaraokeImportFileError(MADE_FROM_PAIR);
    } else await this.#songs.add({ name, path, fingerprint, lostPath, importDirectory, madeFrom: null });
  }

  /** A file that changes meanwhile gets two more chances: a sync client may just be finishing. */
  async #hash(path: string, name: string): Promise<string> {
    const { signal } = this.#cancellation;
    for (let retry = 0; ; retry += 1) {
      const progress = (bytesRead: number, bytesTotal: number) => {
        const { current } = this.#progress;
        // Reports may still come after a cancellation and are not shown.
        if (current && !signal.aborted) this.#publish({ current: { ...current, bytesRead, bytesTotal } });
        // Reports come often while a file is read, so gathered songs needn't wait for the end of a
        // large one.
        this.#songs.saveWhenDue();
      };
      try {
        // A drive that hangs holds its thread. Who cancels doesn't wait for that.
        return await beforeAbort(hashImportFile(path, signal, progress), signal);
      } catch (error) {
        // The first failure waits 100 ms and the second 250 ms; for the third the list has no
        // entry, so the error goes out.
        const pause = CHANGED_RETRY_MS[retry];
        const hasChanged = error instanceof ImportFileError && error.reason === 'changed';
        if (!hasChanged || signal.aborted || pause === undefined) throw error;
        this.#publish({ current: { name, bytesRead: 0, bytesTotal: 0, retry: retry + 1 } });
        // Rejects when the import is cancelled, and `#process` makes that a cancelled row.
        await delay(pause, null, { signal });
      }
    }
  }

  #commit(songs: readonly DatedSong[]): void {
    const failed: ImportCommitOutcome = { outcome: 'failed', needsReview: false };
    let outcomes: readonly ImportCommitOutcome[] = [];
    try {
      outcomes = this.#ports.commit(songs, this.#settings);
    } catch (error) {
      this.#ports.reportFault(error);
    }
    // Outcomes belong to songs by position. When `commit` threw there are none, so each song of
    // the group counts as failed.
    for (const [index, { name }] of songs.entries()) this.#addOutcome(name, outcomes[index] ?? failed);
    this.#publish({});
  }

  #addOutcome(name: string, { outcome, needsReview }: ImportCommitOutcome): void {
    this.#addRow({ name, kind: 'file', outcome, needsReview, ...(outcome === 'failed' && { message: SAVE_FAILED }) });
  }

  #addCancelled({ name, kind }: ImportCandidate): void {
    const message = 'Import was cancelled before this file was committed.';
    this.#addRow({ name, kind, needsReview: false, outcome: 'cancelled', message });
  }

  #publishRow(row: ImportResultRow): void {
    this.#addRow(row);
    this.#publish({});
  }

  /**
   * Keeps rows and counts in step, and leaves publishing to the caller: a group of songs is then
   * published once.
   */
  #addRow(row: ImportResultRow): void {
    this.#rows.push(row);
    // The other outcomes are spelled like their counters.
    const counter = row.outcome === 'duplicate' ? 'duplicates' : row.outcome;
    const { [counter]: count, processed, needsReview } = this.#progress;
    this.#progress = {
      ...this.#progress,
      processed: processed + 1,
      [counter]: count + 1,
      needsReview: needsReview + (row.needsReview ? 1 : 0),
    };
  }

  #publish(change: Partial<ImportJobProgress>): void {
    this.#progress = { ...this.#progress, ...change };
    this.#ports.publish(this.#progress);
  }
}
