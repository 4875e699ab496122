import { recordListener, request } from './members.ts';

/** The video that is being downloaded, or the last one. */
export interface VideoDownload {
  /** Another one for each download. */
  readonly id: string;
  readonly versionId: string;
  readonly phase: 'preparing' | 'downloading' | 'verifying' | 'cancelling' | 'completed' | 'failed' | 'cancelled';
  /** 0 to 100; null until the first news of it. */
  readonly percent: number | null;
  readonly message: string;
}

export interface VideoOnItsWay {
  readonly versionId: string;
  readonly title: string;
}

export interface FailedVideo extends VideoOnItsWay {
  readonly message: string;
}

/** Videos of the Karaoke Nerds catalog that are downloaded ahead, one after the other. */
export interface VideoBatch {
  /** Counts the batches of this run. */
  readonly id: number;
  readonly phase: 'planning' | 'caching' | 'stopping' | 'stopped' | 'finished' | 'failed';
  readonly selected: number;
  readonly processed: number;
  readonly saved: number;
  readonly reused: number;
  readonly failed: number;
  readonly skipped: number;
  /** Songs of which nobody knows which recording is the newest. */
  readonly unresolved: number;
  readonly message: string;
}

export interface VideoDownloadStatus {
  readonly job: VideoDownload | null;
  /** yt-dlp is being looked for, or fetched. */
  readonly preparing: boolean;
  readonly waiting: {
    readonly count: number;
    /** The first few, in their order. */
    readonly next: readonly VideoOnItsWay[];
  };
  /** The last few, the newest last. */
  readonly failures: readonly FailedVideo[];
  /** A temporary folder that was left, and that the host should look at. */
  readonly cleanupReview: { readonly id: string; readonly message: string } | null;
  readonly bulk: VideoBatch | null;
  /** The preferences name something to download ahead. */
  readonly bulkAvailable: boolean;
}

/** What the saved media takes on the disk. */
export interface CacheUsage {
  readonly bytes: number;
  readonly videos: number;
  readonly lyricKits: number;
  /** A folder could not be read, or there is more than was counted. */
  readonly partial: boolean;
}

export interface AddYouTubeInput {
  /** A link to the video, or its id. */
  readonly url: string;
  readonly title: string;
  readonly artist: string;
  readonly discoveryOrigin?: 'karaokenerds';
  readonly brandSlug?: string;
  /** What else the catalog knows of it. */
  readonly brandCode?: string;
  readonly brandName?: string;
  readonly dateAdded?: string;
}

export type AddYouTubeResult =
  | { readonly ok: true; readonly versionId: string; readonly notice: string }
  | { readonly ok: false; readonly error: string };

const onStatus = recordListener<VideoDownloadStatus>('host:youtube-download-news');

export const youtubeDownloads = {
  youtubeDownloads: {
    status: { ...request<readonly [], VideoDownloadStatus>('host:youtube-download-status'), record: onStatus.channel },
    onStatus,
    /**
     * Downloads a song's video, also when it failed before. One that is saved is checked, and fetched again only when it has
     * changed: false when it is sound.
     */
    start: request<readonly [versionId: string], boolean>('host:youtube-download'),
    /** By the id of the download, or of a version that waits. False: there is no such one. */
    cancel: request<readonly [id: string], boolean>('host:youtube-download-cancel'),
    viewCleanupDirectory: request<readonly [reviewId: string], void>('host:youtube-download-view-cleanup'),
    cacheUsage: request<readonly [], CacheUsage>('host:video-cache-usage'),
    /** False: nothing is to be downloaded ahead, or a batch runs. */
    startBulk: request<readonly [], boolean>('host:karaokenerds-cache-start'),
    stopBulk: request<readonly [], boolean>('host:karaokenerds-cache-stop'),
  },
  /** By link, into the library. */
  addYouTube: request<readonly [input: AddYouTubeInput], AddYouTubeResult>('host:add-youtube'),
  /** Null: the host chose none. Nothing is saved. */
  chooseVideoCacheDirectory: request<readonly [], string | null>('host:choose-video-cache'),
  revealVideoCacheDirectory: request<readonly [], void>('host:reveal-video-cache'),
};
