import type { ProviderCatalogId } from '../../shared/provider-catalogs.ts';

/* What searches outside the library find, as far as the list of songs needs it. */

/** A recording of the Karaoke Nerds community catalog. */
export interface CatalogTrack {
  readonly id: string;
  readonly title: string;
  readonly artist: string;
  readonly youtubeId: string;
  readonly brand: string | null;
  readonly brandSlug?: string;
  readonly brandCode?: string;
  readonly brandName?: string;
  readonly dateAdded?: string;
  readonly catalogNumber?: string;
}

/** By these facts a catalog's recording is asked for. */
export type CatalogRequestTrack = Pick<
  CatalogTrack,
  'youtubeId' | 'title' | 'artist' | 'brandSlug' | 'brandCode' | 'brandName' | 'dateAdded'
>;

interface ProviderSong {
  readonly title: string;
  readonly artist: string;
  readonly durationSeconds: number | null;
  /** Null: the provider doesn't say. */
  readonly explicit: boolean | null;
}

export interface KaraFunSong extends ProviderSong {
  readonly catalog: 'catalog' | 'community';
  readonly songId: string;
  readonly bpm?: number;
  readonly musicalKey?: string;
  readonly dateAdded?: string;
  readonly isDuet?: boolean;
}

export interface PartyTymeSong extends ProviderSong {
  readonly videoId: string;
}

/** What a connected account has found. */
export interface ProviderSearchResult<Song> {
  readonly status: 'ok' | 'disconnected' | 'unavailable';
  /** Absent: nothing was searched. */
  readonly searchId?: string;
  readonly songs: readonly Song[];
  readonly message?: string;
}

export interface YouTubeSong {
  readonly videoId: string;
  readonly title: string;
  readonly artist: string | null;
  readonly durationSeconds: number | null;
  readonly channelName: string | null;
  readonly dateAdded?: string;
  /** "video-title": artist and title were read from the video's title, perhaps the wrong way round. */
  readonly metadataSource: 'youtube-metadata' | 'video-title' | 'unparsed-video-title';
}

export interface YouTubeSearchResult {
  readonly status: string;
  readonly searchId: string | null;
  readonly songs: readonly YouTubeSong[];
  readonly message: string;
}

/** A song that can be looked up, not played. */
export interface ProviderCatalogSong {
  readonly provider: ProviderCatalogId;
  readonly id: string;
  readonly title: string;
  readonly artist: string | null;
  readonly durationSeconds: number | null;
  readonly explicit?: boolean | null;
}

export interface ProviderCatalogResult {
  readonly provider: ProviderCatalogId;
  readonly status: string;
  readonly songs: readonly ProviderCatalogSong[];
}
