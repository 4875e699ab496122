import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { VideoDownload } from '../../../../bridges/youtube-downloads.ts';
import { isVersionAllowed } from '../../../../domain/show/allowed-versions.ts';
import { byId } from '../../../../domain/show/keyed-lists.ts';
import type { LibraryVersion, StreamingSource } from '../../../../domain/songs/library-version.ts';
import { type InternetConnection, internetConnection } from '../../../../machine/internet-connection.ts';
import { beforeAbort } from '../../../../shared/before-abort.ts';
import { errorCode } from '../../../../shared/failure.ts';
import { Refusal } from '../../../../shared/refusal.ts';
import { inspectCachedVideo, sameStoredMedia } from '../../../media/cached-video.ts';
import type { CheckSongFile } from '../../../media/check-song-file.ts';
import type { MediaFingerprint } from '../../../media/fingerprint-media.ts';
import { cachedVideoIdentityMatches } from '../../../media/verified-media-file.ts';
import {
  Cancelled,
  NoConnection,
  type PreparationEnd,
  PreparationQueue,
} from '../../../preparation/preparation-queue.ts';
import type { SongSupplier } from '../../../preparation/song-supplier.ts';
import { findYtDlp, type YtDlpLaunch } from '../../../programs/yt-dlp-launch.ts';
import type { Running } from '../../../running.ts';
import type { Uses } from '../../../services.ts';
import { activeRequest } from '../../../show/song-media.ts';
import type { MediaRow } from '../../../store/media-rows.ts';
import { downloadVideo } from './download-video.ts';
import { NOT_WRITTEN } from './fetch-video.ts';
import type { LeftFolders } from './left-folders.ts';

type VideoVersion = LibraryVersion & { readonly source: Extract<StreamingSource, { readonly provider: 'youtube' }> };

/** What a download was begun for. When that is another one at its end, the song keeps the file that it has by then. */
interface Basis {
  readonly versionId: string;
  readonly videoId: string;
  readonly media: MediaRow | null;
  /** The file that it replaces, as it was found to be damaged; null: it lacks one. */
  readonly damaged: MediaFingerprint | null;
}

const PLAYS = 'Stop this performance first, then Retry and Play. Your request stays in the queue.';
/** So many songs ahead the disk itself is asked: what was known of it may be old. */
const LOOKED_AT = 100;
/** The reason of a download's end when the show no longer allows its song. */
const WITHDRAWN = 'withdrawn';

/** Brings the songs of YouTube, one after the other. */
export class VideoSupplier implements SongSupplier {
  readonly needsRight = false;
  readonly queue: PreparationQueue;
  readonly #running: Running;
  readonly #services: Uses<'mediaChecks' | 'mediaFolders' | 'mediaTools' | 'preparation'>;
  readonly #check: CheckSongFile;
  readonly #left: LeftFolders;
  readonly #changed: () => void;
  readonly #damaged = new Map<string, Basis>();
  #download: { readonly job: VideoDownload; readonly end: AbortController } | null = null;
  #isPreparing = false;
  #leaving: Promise<unknown> = Promise.resolve();

  constructor(
    running: Running,
    services: Uses<'mediaChecks' | 'mediaFolders' | 'mediaTools' | 'preparation'>,
    check: CheckSongFile,
    left: LeftFolders,
    /** What can be told of the downloads is different now. */
    changed: () => void,
    connection: InternetConnection = internetConnection,
  ) {
    this.#running = running;
    this.#services = services;
    this.#check = check;
    this.#left = left;
    this.#changed = changed;
    const ports = {
      prepare: (versionId: string, report: Report) => this.#bring(versionId, report),
      changed: () => {
        changed();
        services.preparation.progressed();
      },
      reportFault: running.reportFault,
    };
    this.queue = new PreparationQueue(ports, connection);
  }

  /** The download that runs, or the last one. */
  get job(): VideoDownload | null {
    return this.#download?.job ?? null;
  }

  get isPreparing(): boolean {
    return this.#isPreparing;
  }

  obstacle({ id }: LibraryVersion, isHere: boolean): string | null {
    if (isHere || !this.queue.hasGivenUp(id)) return null;
    return 'The next video could not download. Retry it from the song menu, then press Play.';
  }

  delay(): null {
    return null;
  }

  prepare({ id }: LibraryVersion): string {
    this.queue.wish(id);
    return 'Preparing the video. Press Play when it’s ready.';
  }

  idle(): Promise<void> {
    return this.queue.idle();
  }

  async authorise(): Promise<null> {
    return null;
  }

  progress(versionId: string) {
    return this.queue.progress(versionId);
  }

  follow(versionIds: readonly string[], newcomers: ReadonlySet<string>): void {
    const { preparation } = this.#services;
    const { active } = this.queue;
    if (active !== null && !this.#find(active)) this.#download?.end.abort(WITHDRAWN);
    const isThere = (id: string, place: number) =>
      place < LOOKED_AT ? preparation.isHere(id) : preparation.isReady(id);
    const missing = versionIds.filter((id, place) => !isThere(id, place));
    // It had come in this run, and its file is gone since then.
    for (const id of missing) if (this.queue.failureOf(id) === null) this.queue.forget(id);
    this.queue.follow(missing, newcomers);
  }

  /** Downloads a video again, or for the first time. False: it is here, and is what was saved. */
  async retry(versionId: string): Promise<boolean> {
    const { store } = this.#running;
    const version = this.#find(versionId);
    if (!version) throw new Refusal('This video is unavailable.');
    if (this.queue.active === versionId) return true;
    const media = store.media(versionId);
    this.#damaged.delete(versionId);
    if (media && this.#services.preparation.isHere(versionId)) {
      const { valid, ...found } = await this.#services.mediaChecks.run((signal) =>
        inspectCachedVideo(media, this.#check, signal),
      );
      const basis = { versionId, videoId: version.source.videoId, media, damaged: found };
      if (this.queue.active === versionId) return true;
      this.#refuseWhenChanged(basis);
      if (valid) return false;
      this.#damaged.set(versionId, basis);
    }
    this.queue.wish(versionId);
    return true;
  }

  /** By the id of the download that runs, or of a version that waits. */
  cancel(id: string): boolean {
    if (this.#download?.job.id !== id) {
      this.#damaged.delete(id);
      return this.queue.cancel(id);
    }
    if (!['preparing', 'downloading', 'verifying'].includes(this.#download.job.phase)) return false;
    this.#tell({ phase: 'cancelling', message: 'Stopping the download.' });
    this.#download.end.abort(new Cancelled());
    return true;
  }

  /** Its saved video goes away: it comes back only for a new wish, and after that. */
  async whileLeaving(versionId: string, leave: () => Promise<void>): Promise<void> {
    const left = leave();
    this.#leaving = left.catch(() => {});
    await left;
    this.queue.forget(versionId);
  }

  async shutdown(): Promise<void> {
    await this.#leaving;
    this.#download?.end.abort(new Refusal('The application is closing.'));
    await this.queue.shutdown();
  }

  #find(versionId: string): VideoVersion | null {
    const { state, settings } = this.#running;
    const version = byId.find(state.versions, versionId);
    return version?.source?.provider === 'youtube' && isVersionAllowed(state, versionId, settings)
      ? (version as VideoVersion)
      : null;
  }

  /** Asked after each wait: the library, the show and the disk go on meanwhile. */
  #refuseWhenChanged({ versionId, videoId, media, damaged }: Basis): void {
    const { shuttingDown, state, store } = this.#running;
    if (shuttingDown) throw new Refusal('The application is closing.');
    if (this.#find(versionId)?.source.videoId !== videoId) {
      throw new Refusal('The video selection changed or is no longer available under the show policy.');
    }
    if (activeRequest(state)?.versionId === versionId) throw new Refusal(PLAYS);
    const isDamagedStill = !damaged || (media && cachedVideoIdentityMatches(media.path, damaged.identity));
    if (!sameStoredMedia(media, store.media(versionId)) || !isDamagedStill) {
      throw new Refusal('The saved video link or source changed during the download. Review the song before retrying.');
    }
  }

  async #bring(versionId: string, report: Report): Promise<PreparationEnd> {
    await this.#leaving;
    const { store } = this.#running;
    const damaged = this.#damaged.get(versionId);
    this.#damaged.delete(versionId);
    const version = this.#find(versionId);
    if (!version) throw new Refusal('This video is unavailable.');
    const { source, title, artist } = version;
    const { videoId, brandSlug = null } = source;
    let basis: Basis = damaged ?? { versionId, videoId, media: store.media(versionId), damaged: null };
    if (!basis.damaged && this.#services.preparation.isHere(versionId)) return 'done';

    const end = new AbortController();
    const { retainRemoteMedia } = this.#running.settings;
    const [message, saved] = retainRemoteMedia
      ? ['Preparing permanent video download.', 'Video saved permanently on the host drive.']
      : ['Preparing video download.', 'Video saved until you quit.'];
    this.#download = { job: { id: randomUUID(), versionId, phase: 'preparing', percent: null, message }, end };
    this.#changed();
    try {
      this.#refuseWhenChanged(basis);
      const { path, fingerprint, isReused } = await downloadVideo(
        { videoId, title, artist, brandSlug },
        {
          root: this.#root(),
          check: this.#check,
          left: this.#left,
          signal: end.signal,
          damaged: basis.damaged && basis.media,
          discardDamaged: async () => {
            basis = await this.#discardDamaged(basis);
          },
          findYtDlp: () => this.#findYtDlp(basis, end.signal),
          report: (phase, percent) => {
            if (end.signal.aborted) return;
            // Before the first percent nobody knows whether anything comes.
            const isNews = percent !== null && (this.job?.phase !== phase || this.job.percent === null);
            this.#tell({ phase, percent, message: MESSAGES[phase] });
            if (isNews) report({ phase: SONG_PHASES[phase], received: 0, total: null });
          },
        },
      );
      end.signal.throwIfAborted();
      this.#refuseWhenChanged(basis);
      this.#save({ id: versionId, path, fingerprint });
      this.#tell({
        phase: 'completed',
        percent: 100,
        message: isReused ? 'Using the saved video from the host drive.' : saved,
      });
      return 'done';
    } catch (error) {
      // It comes again by itself, and must not take the damaged one for what was wished for.
      if (error instanceof NoConnection && basis.damaged) this.#damaged.set(versionId, basis);
      return this.#fail(error, end.signal);
    }
  }

  /** What has changed may be the host's work: it goes where he can find it, unless it is another song of his by now. */
  async #discardDamaged(basis: Basis): Promise<Basis> {
    this.#refuseWhenChanged(basis);
    const { desktop, store } = this.#running;
    if (!basis.media || !basis.damaged || store.byFingerprint(basis.damaged.fingerprint)) return basis;
    try {
      await desktop.programs.moveToTrash(basis.media.path);
      return { ...basis, damaged: null };
    } catch {
      // Not every drive has one. The new video gets the other name then.
      return basis;
    }
  }

  #save(media: MediaRow): void {
    const running = this.#running;
    running.store.save(running.state, [media], null);
    this.#services.preparation.arrived(media.id);
    running.broadcast();
  }

  #fail(error: unknown, signal: AbortSignal): PreparationEnd {
    if (signal.aborted) {
      this.#tell({ phase: 'cancelled', message: 'Video download cancelled.' });
      if (signal.reason === WITHDRAWN) return 'withdrawn';
      throw signal.reason;
    }
    const refusal = error instanceof Refusal ? error : new Refusal(NOT_WRITTEN, { cause: error });
    this.#tell({ phase: 'failed', message: refusal.message });
    // The disk's failures are nobody's fault here.
    if (refusal !== error && errorCode(error) === '') this.#running.reportFault(error);
    throw refusal;
  }

  #root(): string {
    const { mediaFolders } = this.#services;
    return this.#running.settings.retainRemoteMedia ? mediaFolders.videos() : join(mediaFolders.temporary(), 'videos');
  }

  async #findYtDlp(basis: Basis, signal: AbortSignal): Promise<YtDlpLaunch> {
    this.#isPreparing = true;
    this.#changed();
    try {
      const launch = await beforeAbort(findYtDlp(this.#running, this.#services), signal);
      this.#refuseWhenChanged(basis);
      return launch;
    } finally {
      this.#isPreparing = false;
      this.#changed();
    }
  }

  #tell(news: Partial<VideoDownload>): void {
    if (!this.#download) return;
    this.#download = { ...this.#download, job: { ...this.#download.job, ...news } };
    this.#changed();
  }
}

type Report = Parameters<ConstructorParameters<typeof PreparationQueue>[0]['prepare']>[1];

const SONG_PHASES = { downloading: 'downloading', verifying: 'checking' } as const;

const MESSAGES = {
  downloading: 'Downloading video to the host drive.',
  verifying: 'Verifying the saved video.',
} as const;
