/** Videos on their way to this computer, and the cache they are kept in. */
export interface VideoDownloads {
  /** Follows the preferences. */
  syncBulk(): void;
  /** Asks the host what becomes of the videos that were downloaded ahead. */
  reviewCache(folder: string): Promise<void>;
  /** Resolves when nothing is downloaded, prepared or moved to the trash any more. */
  shutdown(): Promise<void>;
}

export const absentVideoDownloads: VideoDownloads = {
  syncBulk() {},
  async reviewCache() {},
  async shutdown() {},
};
