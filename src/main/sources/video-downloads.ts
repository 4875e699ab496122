/** Videos on their way to this computer, and the cache they are kept in. */
export interface VideoDownloads {
  /** Something is downloaded, prepared or moved to the trash. */
  readonly busy: boolean;
  /** Follows the queue and the preferences. */
  syncQueued(): void;
  syncBulk(): void;
  stopBulk(): void;
  readonly cacheFolder: string;
  /** Asks the host what becomes of the videos that were downloaded ahead. */
  reviewCache(folder: string): Promise<void>;
  /** Resolves when nothing is written any more. */
  shutdown(): Promise<void>;
}

export const absentVideoDownloads: VideoDownloads = {
  busy: false,
  syncQueued() {},
  syncBulk() {},
  stopBulk() {},
  cacheFolder: '',
  async reviewCache() {},
  async shutdown() {},
};
