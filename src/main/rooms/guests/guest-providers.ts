import type { Rating, StreamingSource } from '../../../domain/songs/library-version.ts';
import type { VersionSourceId } from '../../../domain/songs/version-source.ts';

/** A song that a service has. */
export interface GuestProviderTrack {
  readonly title: string;
  /** May be empty. */
  readonly artist: string;
  readonly rating: Exclude<Rating, 'uncertain'>;
  readonly source: StreamingSource;
  readonly discoveryOrigin?: 'karaokenerds';
  /** Artist and title were guessed from the name of a video: they may be the wrong way round. */
  readonly reverseTitleGuess?: boolean;
}

export interface KaraokeNerdsPage {
  readonly tracks: readonly GuestProviderTrack[];
  /** Null after the last page. */
  readonly nextCursor: string | null;
}

/** Where guests find songs beside the host's library. */
export interface GuestProviderCatalog {
  /** Those that the host offers now, "local" among them, in the order in which their songs are listed. */
  sources(): readonly VersionSourceId[];
  /**
   * Another text whenever the source may answer differently: another account, other settings. What the show and the
   * blacklists let guests see isn't in it: that is decided at each look.
   */
  generation(source: VersionSourceId): string;
  search(source: VersionSourceId, query: string, signal: AbortSignal): Promise<readonly GuestProviderTrack[]>;
  /**
   * `cursor`: null for the first page. Gives null when the cursor is that of a catalog which has been replaced. Null: this
   * catalog can't be paged.
   */
  readonly pageKaraokeNerds: ((query: string, cursor: string | null) => Promise<KaraokeNerdsPage | null>) | null;
}
