/*
 * Joins the supplier that fetches videos, the batches that fetch ahead and the notes on left
 * folders into one service for the host. All three report through `publish`, which gathers a whole
 * new status from them and sends it to the host's windows. The batches bring their songs through
 * the same supplier as the requests, and learn from its queue whether downloads are held.
 * Preferences reach them through `syncBulk`, which has to be called after a change.
 */
import { type CacheUsage, type VideoDownloadStatus, youtubeDownloads } from '../../../../bridges/youtube-downloads.ts';
import { byId } from '../../../../domain/show/keyed-lists.ts';
import type { CheckSongFile } from '../../../media/check-song-file.ts';
import type { SongSupplier } from '../../../preparation/song-supplier.ts';
import { findYtDlp } from '../../../programs/yt-dlp-launch.ts';
import type { Running } from '../../../running.ts';
import type { Uses } from '../../../services.ts';
import { planBatch } from './batch-plan.ts';
import { createBatchSong } from './batch-song.ts';
import { openCacheFolder } from './cache-folder.ts';
import { createCacheReview, downloadsAhead } from './cache-review.ts';
import { cacheUsage } from './cache-usage.ts';
import { LeftFolders } from './left-folders.ts';
import { uploadDay } from './upload-day.ts';
import { VideoBatches } from './video-batches.ts';
import { VideoSupplier } from './video-supplier.ts';

/** Videos on their way to this computer, and the folder that they are kept in. */
export interface VideoDownloads {
  readonly supplier: SongSupplier;
  readonly status: VideoDownloadStatus;
  /** Removes what a run that was killed has left. Call it once, at the start. */
  open(): Promise<void>;
  /** As `youtubeDownloads.start`. */
  start(versionId: string): Promise<boolean>;
  /** As `youtubeDownloads.cancel`. */
  cancel(id: string): boolean;
  viewLeftFolder(reviewId: unknown): Promise<void>;
  openFolder(): Promise<void>;
  usage(): Promise<CacheUsage>;
  /** What is downloaded ahead. */
  readonly batches: Pick<VideoBatches, 'start' | 'stop'>;
  /** Follows the preferences. */
  syncBulk(): void;
  /** Asks the host what becomes of the videos that were downloaded ahead. */
  reviewCache(folder: string): Promise<void>;
  /** Resolves when nothing is downloaded, prepared or moved to the trash any more. */
  shutdown(): Promise<void>;
}

/**
 * With seven waiting, the count says 7 and the first five are listed; of seven failures the last
 * five are.
 */
const MOST_TOLD = 5;

export function createVideoDownloads(
  running: Running,
  services: Uses<'communityCatalog' | 'mediaChecks' | 'mediaFolders' | 'mediaTools' | 'preparation' | 'underWay'>,
  check: CheckSongFile,
): VideoDownloads {
  // A version that has left the show in the meantime is still listed, under a general title.
  const titled = (versionId: string) => ({
    versionId,
    title: byId.find(running.state.versions, versionId)?.title ?? 'Video',
  });
  const status = (): VideoDownloadStatus => {
    const { job, isPreparing, queue } = supplier;
    return {
      job,
      preparing: isPreparing,
      waiting: { count: queue.waiting.length, next: queue.waiting.slice(0, MOST_TOLD).map(titled) },
      failures: queue.failures.slice(-MOST_TOLD).map((failure) => ({ ...titled(failure.versionId), ...failure })),
      cleanupReview: left.notice,
      bulk: batches.status,
      bulkAvailable: batches.isAvailable,
    };
  };
  // Reads `left`, `supplier` and `batches`, which are set further down. It must not be called
  // before all three are there, so none of their constructors may publish at once.
  const publish = () => running.tellHost(youtubeDownloads.youtubeDownloads.onStatus, status());
  const left = new LeftFolders(running.profileFolder, publish);
  const supplier = new VideoSupplier(running, services, check, left, publish);

  const batches = new VideoBatches({
    plan: async (selection, signal) =>
      planBatch(selection, {
        browse: await services.communityCatalog.openBrowsing(),
        // yt-dlp is looked up for each question, so a batch under way takes up a change of the
        // program.
        uploadDay: async (videoId) => uploadDay(await findYtDlp(running, services), videoId, signal),
        signal,
        pauseMs: 1100,
      }),
    bring: createBatchSong(running, services, supplier),
    isHeld: () => supplier.queue.isHeld,
    changed: publish,
    reportFault: running.reportFault,
  });

  return {
    supplier,
    batches,
    get status() {
      return status();
    },
    open: () => left.open(),
    start: (versionId) => supplier.retry(versionId),
    cancel: (id) => supplier.cancel(id),
    viewLeftFolder: (reviewId) => left.view(reviewId, running.desktop.programs.openFolder),
    openFolder: () => openCacheFolder(running, services.mediaFolders.videos()),
    usage: () => cacheUsage(services.mediaFolders),
    syncBulk() {
      const { settings, shuttingDown } = running;
      const { karaokeNerdsBrands: brands, karaokeNerdsArtists: artists, sharedCatalogEnabled } = settings;
      const isWanted =
        !shuttingDown && downloadsAhead(settings) && sharedCatalogEnabled && settings.sourceVisibility.karaokenerds;
      // The list holds the settings whose change makes a running batch out of date. `configure`
      // compares their values, so calling this after an unrelated change costs nothing, but a
      // setting missing here would not restart the batch.
      batches.configure(isWanted && brands.length + artists.length > 0 ? { brands, artists } : null, [
        settings.sharedCatalogConfigFile,
        settings.karaokeNerdsCacheDirectory,
        settings.ytDlpExecutable,
        settings.ytDlpChannel,
        settings.songBlacklist,
        settings.artistBlacklist,
      ]);
    },
    reviewCache: createCacheReview(running, services, supplier, check),
    shutdown() {
      // Comes first, so that the batch goes on to no further song and its daily timer is cleared
      // while the supplier winds down. It doesn't wait; the promise is the supplier's.
      batches.stop();
      return supplier.shutdown();
    },
  };
}
