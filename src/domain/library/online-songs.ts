import type { ProviderCatalogId } from '../../shared/provider-catalogs.ts';
import type { ServiceTrouble } from '../../shared/service-trouble.ts';

/* What searches outside the library find, as far as the list of songs needs it. */

/** A recording of the Karaoke Nerds community catalog. */
export interface CatalogTrack {
  readonly id: string | number;
  readonly title: string;
  readonly artist: string;
  /** Null: its link leads to no video that can be played here. */
  readonly youtubeId: string | null;
  readonly brand: string | null;
  readonly brandSlug?: string;
  readonly brandCode?: string;
  readonly brandName?: string;
  readonly dateAdded?: string;
  readonly catalogNumber?: string;
}

/** One that can be queued. */
export type CatalogVideo = CatalogTrack & { readonly youtubeId: string };

export const isCatalogVideo = (track: CatalogTrack): track is CatalogVideo => track.youtubeId !== null;

/** By these facts a catalog's recording is asked for. */
export type CatalogRequestTrack = Pick<
  CatalogVideo,
  'youtubeId' | 'title' | 'artist' | 'brandSlug' | 'brandCode' | 'brandName' | 'dateAdded'
>;

export type CatalogPageStatus =
  | 'ready'
  /** There is no snapshot on this computer. */
  | 'missing'
  /** The snapshot has never been fetched. */
  | 'uninitialized'
  | 'configuration-error'
  | 'invalid-request'
  | 'forbidden'
  | ServiceTrouble;

/** A part of what the Karaoke Nerds catalog has found. Only a ready one has songs. */
export interface CatalogPage {
  readonly status: CatalogPageStatus;
  readonly tracks: readonly CatalogTrack[];
  /** More of them follow. */
  readonly limited: boolean;
  readonly nextCursor?: string | null;
  /** Epoch milliseconds of the catalog's last refresh; null: nobody knows. */
  readonly lastSuccess: number | null;
  /** Absent: it comes from the snapshot on this computer. */
  readonly source?: 'shared' | 'offline-cache';
  readonly fetchedAt?: number;
  /** Nobody can say whether the catalog is still up to date. */
  readonly stale?: boolean;
  readonly revision?: string | null;
  /** False: it will not be there when the line is dead. */
  readonly cachePersisted?: boolean;
}

/** The way back to where a song was found. Addresses and titles of a page are never believed, but for catalog rows. */
export type DiscoveredResultSelection =
  | { readonly kind: 'karaokenerds'; readonly track: CatalogRequestTrack }
  | { readonly kind: 'youtube'; readonly searchId: string; readonly videoId: string }
  | { readonly kind: 'karafun'; readonly searchId: string; readonly catalog: string; readonly songId: string }
  | { readonly kind: 'partytyme'; readonly searchId: string; readonly videoId: string };

/** The same, where the main process keeps what the search has found. */
export type SearchReceipt = Exclude<DiscoveredResultSelection, { readonly kind: 'karaokenerds' }>;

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
  readonly language: string | null;
  /** The provider's own page of it. */
  readonly webUrl: string | null;
  readonly playbackAvailable: false;
  readonly explicit?: boolean | null;
  readonly isDuet?: boolean;
  /** "SF" and digits: the number of the Sunfly Store. */
  readonly providerSku?: string;
}

export type ProviderCatalogSongRef = Pick<ProviderCatalogSong, 'provider' | 'id'>;

export interface ProviderCatalogResult {
  readonly provider: ProviderCatalogId;
  readonly label: string;
  readonly status: 'ok' | 'invalid-input' | 'not-configured' | ServiceTrouble;
  readonly songs: readonly ProviderCatalogSong[];
  readonly message: string;
}

/** Whether and how a provider's catalog can be searched now. */
export interface ProviderCatalogStatus {
  readonly provider: ProviderCatalogId;
  readonly label: string;
  readonly configured: boolean;
  readonly searchAvailable: boolean;
  readonly playbackAvailable: false;
  /** "developer": with a private profile of the host. */
  readonly catalogMode: 'public' | 'developer';
  /** The host can name a file with what the provider has given him as a developer. */
  readonly takesProfile: boolean;
  readonly message: string;
}
