/** Where the media of a song streams from. A local file has no source. */
export type StreamingSource =
  | { readonly provider: 'youtube'; readonly videoId: string; readonly brandSlug?: string }
  | { readonly provider: 'karafun'; readonly catalog: 'catalog' | 'community'; readonly songId: string }
  | { readonly provider: 'partytyme'; readonly catalog: 'consumer'; readonly videoId: string };

export type Rating = 'clean' | 'explicit' | 'unrated' | 'uncertain';

/** A custom field read from a file's path on import. */
export interface CapturedMetadataField {
  readonly name: string;
  readonly value: string;
}

/** The host's own tags and notes on a local song. */
export interface HostSongAnnotations {
  readonly tags: readonly string[];
  readonly notes: string;
}

/** One song version the show knows. */
export interface LibraryVersion {
  readonly id: string;
  readonly title: string;
  /** May be empty. */
  readonly artist: string;
  readonly rating: Rating;
  readonly isDuet?: boolean;
  readonly source?: StreamingSource;
  readonly djCode?: string;
  readonly trackNumber?: string;
  readonly metadataAmbiguous?: boolean;
  readonly metadataTemplate?: string;
  readonly metadataFields?: readonly CapturedMetadataField[];
  readonly releaseDate?: string;
  readonly localAddedDate?: string;
  readonly hostAnnotations?: HostSongAnnotations;
  readonly removedFromLibrary?: true;
  readonly discoveryOrigin?: 'karaokenerds';
}
