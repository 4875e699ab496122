/** Where the songs' files are now. */
export interface MediaReview {
  /** Ids of the local songs whose file was gone when all were last looked at. */
  readonly missingSongs: ReadonlySet<string>;
  /** A sentence when the song's own file can't be queued; null when it can, and for songs from elsewhere. */
  refusalToQueue(versionId: string): Promise<string | null>;
  /** Ends every running scan. */
  shutdown(): void;
}

export const absentMediaReview: MediaReview = {
  missingSongs: new Set(),
  refusalToQueue: async () => null,
  shutdown() {},
};
