/** What is known of a song's own file. */
export interface LibraryMediaDetails {
  /** Days are written YYYY-MM-DD. */
  readonly dateAdded?: string;
  readonly durationSeconds?: number;
  readonly bpm?: number;
  readonly musicalKey?: string;
  readonly djCatalogNumber?: string;
  readonly releaseDate?: string;
  readonly filenameDjCode?: string;
  readonly filenameTrackNumber?: string;
}
