import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import type { LyricPairImportProgress } from '../../../bridges/lyric-pairs.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { UnderWay } from '../../under-way.ts';
import { chooseFile } from '../../windows/choose-file.ts';
import { importLibrary } from '../import/commit-imported.ts';
import type { ImportConversion } from '../import/import-batch.ts';
import { KaraokeImportFileError } from '../import/import-failure.ts';
import type { LibraryRunning } from '../library-running.ts';
import { LYRIC_FILE_EXTENSIONS } from './find-pair.ts';
import { type ChosenPair, type PairImportParts, PairJob } from './import-pair.ts';
import { BackdropFingerprints, checkLyricBackdrop, lyricBackdropPath } from './lyric-backdrop.ts';
import { PairStaging } from './pair-staging.ts';
import { PairTracks } from './pair-tracks.ts';

/** Songs whose lyrics are no video: chosen one by one, or met by an import of many files. */
export class LyricPairImport {
  readonly #running: LibraryRunning;
  readonly #underWay: UnderWay;
  readonly #parts: PairImportParts;
  #progress: LyricPairImportProgress | null = null;
  #cancellation: AbortController | null = null;
  #ended: Promise<void> = Promise.resolve();

  constructor(running: LibraryRunning, underWay: UnderWay) {
    this.#running = running;
    this.#underWay = underWay;
    this.#parts = {
      tracks: new PairTracks(running),
      staging: new PairStaging(),
      backdrops: new BackdropFingerprints(),
      library: importLibrary(running),
    };
  }

  /** For the import of many files, which shows its pairs itself. */
  readonly conversion: ImportConversion = {
    selectedExtensions: LYRIC_FILE_EXTENSIONS,
    convert: async ({ path, importDirectory, settings }, signal) => {
      this.#progress = null;
      const backdrop = lyricBackdropPath(settings, this.#resourcesFolder);
      const pair = { selected: path, backdrop, settings, importDirectory };
      const { outcome, message } = await new PairJob(this.#parts, pair, signal, () => {}).run();
      if (outcome === undefined) throw new KaraokeImportFileError(message);
      return { outcome, needsReview: false };
    },
  };

  /** Call it once, at the start: a run that was killed has left its copies and half a video. */
  removeUnfinished(): void {
    this.#parts.tracks.removeUnfinished();
  }

  /** Null: there was none, or another import has begun since. */
  status(): LyricPairImportProgress | null {
    return this.#progress;
  }

  /** Lets the host choose a file and starts its import. Null: the host gave up. */
  async choose(): Promise<LyricPairImportProgress | null> {
    const { hostWindow, desktop } = this.#running;
    if (hostWindow === null || this.#running.shuttingDown || this.#underWay.has('import')) {
      throw new Refusal('Finish the current import first.');
    }
    const end = this.#underWay.begin('import');
    try {
      const selected = await desktop.files.openFile(hostWindow, {
        title: 'Import CD+G, LRC or ZIP',
        button: 'Import',
        startAt: null,
        filters: [{ name: 'Karaoke lyrics, audio and ZIP', extensions: LYRIC_FILE_EXTENSIONS }],
      });
      if (selected === null || this.#running.shuttingDown) return null;
      const { settings } = this.#running;
      const backdrop = lyricBackdropPath(settings, this.#resourcesFolder);
      if (backdrop !== null) await checkLyricBackdrop(backdrop);
      if (this.#running.shuttingDown) return null;
      return this.#start({ selected, backdrop, settings, importDirectory: null });
    } finally {
      // At once, when nothing was chosen.
      void this.#ended.finally(end);
    }
  }

  /** False: that import has ended. */
  cancel(id: string): boolean {
    if (this.#cancellation === null || this.#progress?.id !== id) return false;
    this.#cancellation.abort();
    return true;
  }

  /** The path of a video that can be read. Null: the host gave up. */
  async chooseBackdrop(): Promise<string | null> {
    const filters = [{ name: 'MP4 Video', extensions: ['mp4'] }];
    const path = await chooseFile(this.#running, 'Choose Lyric Backdrop Video', filters);
    if (path !== null) await checkLyricBackdrop(path);
    return path;
  }

  shutdown(): Promise<void> {
    this.#cancellation?.abort();
    return this.#ended;
  }

  #start(pair: ChosenPair): LyricPairImportProgress {
    const started: LyricPairImportProgress = {
      id: randomUUID(),
      phase: 'preparing',
      name: basename(pair.selected),
      seconds: 0,
      message: '',
    };
    this.#progress = started;
    const cancellation = new AbortController();
    this.#cancellation = cancellation;
    const tell = (change: Partial<LyricPairImportProgress>) => {
      this.#progress = { ...started, ...this.#progress, ...change };
    };
    this.#ended = new PairJob(this.#parts, pair, cancellation.signal, tell).run().then((result) => {
      tell(result);
      this.#cancellation = null;
    });
    return started;
  }

  get #resourcesFolder(): string {
    return this.#running.application.facts.resourcesFolder;
  }
}
