/** Where the songs' files are now. */
export interface MediaReview {
  /** A sentence when the song's own file can't be queued; null when it can, and for songs from elsewhere. */
  refusalToQueue(versionId: string): Promise<string | null>;
  /** Ends every running scan. */
  cancel(): void;
}

export const absentMediaReview: MediaReview = { refusalToQueue: async () => null, cancel() {} };
