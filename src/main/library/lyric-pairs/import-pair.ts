/*
 * Takes a chosen pair through its whole import: own folder, staged copies, video, entry in the
 * library. Fingerprints of the audio, the lyrics and the backdrop identify a video, so one made
 * earlier from the same three can be committed without rendering. `run` turns every ending of the
 * import into a result and clears the folder afterwards. A job keeps its folder and what to spare
 * in fields, so it is meant for one run.
 */
import { basename, join } from 'node:path';
import type { LyricPairImportProgress } from '../../../bridges/lyric-pairs.ts';
import type { OwnFolder } from '../../../machine/own-folder.ts';
import { rename } from '../../../machine/rename.ts';
import { adviceOn } from '../../../shared/failure.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { dayAddedAt } from '../added-day.ts';
import { hashImportFile, ImportFileError } from '../import/hash-import-file.ts';
import type { ImportLibrary, ImportSettings } from '../import/import-batch.ts';
import { failureMessage } from '../import/import-failure.ts';
import { namedAsVideo } from '../named-as-video.ts';
import { convertCdg } from './convert-cdg.ts';
import { convertLrc } from './convert-lrc.ts';
import type { BackdropFingerprints } from './lyric-backdrop.ts';
import type { PairStaging } from './pair-staging.ts';
import { clearFolder, type PairSources, type PairTrack, type PairTracks, TRACK } from './pair-tracks.ts';
import type { StagedPair } from './stage-pair.ts';

export interface ChosenPair {
  /** One of its files, or the ZIP that holds it. */
  readonly selected: string;
  /** Null: a solid background. */
  readonly backdrop: string | null;
  /** As the preferences were when the import began. */
  readonly settings: ImportSettings;
  /** The folder that the host chose, when it wasn't a single file. */
  readonly importDirectory: string | null;
}

export interface PairImportParts {
  readonly tracks: PairTracks;
  readonly staging: PairStaging;
  readonly backdrops: BackdropFingerprints;
  readonly library: ImportLibrary;
}

/**
 * Each call carries only what has changed: a new phase, or the seconds rendered so far.
 */
export type TellProgress = (progress: Partial<Pick<LyricPairImportProgress, 'phase' | 'seconds'>>) => void;

type PairOutcome = 'imported' | 'duplicate';

export type PairResult = Pick<LyricPairImportProgress, 'phase' | 'message' | 'outcome'>;

function completed(outcome: PairOutcome): PairResult {
  const isKnown = outcome === 'duplicate';
  const message = isKnown ? 'Already in the library.' : 'Imported into Song Library. Sources were left unchanged.';
  return { phase: 'completed', outcome, message };
}

/** Makes a song of one pair of lyrics and audio. */
export class PairJob {
  readonly #parts: PairImportParts;
  readonly #pair: ChosenPair;
  readonly #signal: AbortSignal;
  readonly #tell: TellProgress;
  /**
   * Null until the import has created it; a job that fails earlier has nothing to clear.
   */
  #folder: OwnFolder | null = null;
  /**
   * Tells `clearFolder` whether the finished video must stay. Until the commit it may go with the
   * rest.
   */
  #keepsTrack = false;

  constructor(parts: PairImportParts, pair: ChosenPair, signal: AbortSignal, tell: TellProgress) {
    this.#parts = parts;
    this.#pair = pair;
    this.#signal = signal;
    this.#tell = tell;
  }

  /** Never fails: how it ended is the result. */
  async run(): Promise<PairResult> {
    // The result is settled before the clearing, so a failure there only adds a sentence to the
    // message and leaves the phase as it is.
    const result = await this.#import().then(completed, (error: unknown) => this.#failed(error));
    try {
      if (this.#folder) await clearFolder(this.#folder, this.#keepsTrack);
      return result;
    } catch (error) {
      this.#parts.library.reportFault(error);
      return { ...result, message: `${result.message} Temporary files could not be removed.` };
    }
  }

  #failed(error: unknown): PairResult {
    // Asked first, because a cancelled step may fail with any error, even a refusal that would
    // read as a fault of the files.
    if (this.#signal.aborted) return { phase: 'cancelled', message: 'Import cancelled.' };
    const message = error instanceof ImportFileError ? failureMessage(error) : adviceOn(error);
    // An empty text means that there is no advice for the host; only such errors are reported, and
    // the host gets the general sentence.
    if (message === '') this.#parts.library.reportFault(error);
    return { phase: 'failed', message: message || 'Karaoke pair import failed.' };
  }

  async #import(): Promise<PairOutcome> {
    const { tracks, staging, backdrops } = this.#parts;
    const { selected, backdrop } = this.#pair;
    const folder = await tracks.createFolder();
    // Stored before any further step can fail, so that `run` can clear the folder after every
    // later error.
    this.#folder = folder;
    const behind = backdrop === null ? null : await backdrops.of(backdrop, this.#signal);
    const staged = await staging.stage({ selected, folder: folder.path }, this.#signal);
    const sources = { audio: staged.audioFingerprint, lyrics: staged.lyricsFingerprint, backdrop: behind };
    const earlier = await this.#madeEarlier(sources);
    if (earlier) return this.#commit(earlier, staged.metadataPath);

    this.#tell({ phase: 'converting' });
    return this.#commit(await this.#render(folder, staged, sources), staged.metadataPath);
  }

  /** Rendering takes as long as the song; whoever imports a folder again waits for seconds. */
  async #madeEarlier(sources: PairSources): Promise<PairTrack | null> {
    const { tracks, library } = this.#parts;
    const track = await tracks.madeFrom(sources);
    if (!track) return null;
    // The quick way: the library knows the video and has no lost path for it, so the file needn't
    // be hashed.
    if (library.isKnown(track.fingerprint) && (await library.lostPath(track.fingerprint)) === null) return track;
    // The host removed the song, or it has lost its file, but this video is still there.
    const fingerprint = await hashImportFile(track.path, this.#signal, null).catch(() => null);
    return fingerprint === track.fingerprint ? track : null;
  }

  async #render(folder: OwnFolder, { audio, lyrics, kind }: StagedPair, sources: PairSources): Promise<PairTrack> {
    const output = join(folder.path, 'converting.mp4');
    const { backdrop } = this.#pair;
    const convert = kind === 'cdg' ? convertCdg : convertLrc;
    await convert({ audio, lyrics, output, backdrop }, this.#signal, (seconds) => this.#tell({ seconds }));
    this.#signal.throwIfAborted();
    this.#tell({ phase: 'importing' });
    const track = join(folder.path, TRACK);
    // The video gets its final name only after the conversion has succeeded, so a partial one
    // never bears it.
    await rename(output, track);
    const fingerprint = await hashImportFile(track, this.#signal, null);
    // Noted last, with the fingerprint of the finished file, so that a later import from the same
    // sources can find it.
    return this.#parts.tracks.note(folder, sources, fingerprint);
  }

  async #commit({ path, fingerprint }: PairTrack, metadataPath: string): Promise<PairOutcome> {
    const { selected, importDirectory, settings } = this.#pair;
    const song = {
      name: basename(selected),
      path,
      fingerprint,
      lostPath: await this.#parts.library.lostPath(fingerprint),
      importDirectory,
      madeFrom: { metadataPath: namedAsVideo(metadataPath), sourcePath: selected },
      releaseDate: null,
      addedDate: await dayAddedAt(selected),
    };
    // The last point at which cancelling works: everything awaited is done, and the commit below
    // runs without a pause.
    this.#signal.throwIfAborted();
    // When the saving fails nobody can say whether the library has it.
    this.#keepsTrack = true;
    const [result] = this.#parts.library.commit([song], settings);
    // Set before the refusal below, so a song that wasn't taken doesn't leave its video behind.
    this.#keepsTrack = result?.isPlayed ?? false;
    if (!result || result.outcome === 'failed') throw new Refusal('The song metadata could not be added.');
    return result.outcome;
  }
}
