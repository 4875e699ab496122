import type { SourceId } from '../settings/vocabularies.ts';
import type { LibraryVersion } from '../songs/library-version.ts';
import { streamingKey } from '../songs/recording-key.ts';
import { songSearchIdentity } from '../songs/song-identity.ts';
import type {
  CatalogRequestTrack,
  DiscoveredResultSelection,
  ProviderCatalogSong,
  SearchReceipt,
} from './online-songs.ts';

/** What a catalog or a search knows of a song beside its library entry. */
export interface SongFacts {
  readonly dateAdded?: string;
  readonly catalogNumber?: string;
  readonly catalogBrandCode?: string;
  readonly catalogBrandName?: string;
}

/** A song of the library, or a recording of the community catalog that isn't in it yet. */
export interface LibraryResult extends LibraryVersion, SongFacts {
  readonly catalogTrack?: CatalogRequestTrack;
}

/** One row of the song list. */
export interface SearchResultRow extends LibraryResult {
  /** The id is that of a version of the show. */
  readonly persisted: boolean;
  readonly resultProvider: SourceId;
  readonly durationSeconds?: number;
  /** On YouTube. */
  readonly channelName?: string;
  readonly bpm?: number;
  readonly musicalKey?: string;
  /** Of a song that a search has found. */
  readonly receipt?: SearchReceipt;
  /** Nothing but a catalog entry: it can't be played. */
  readonly catalogOnly?: ProviderCatalogSong;
}

/** Two rows with the same identity are the same recording. */
export function resultIdentity({ id, source }: Pick<SearchResultRow, 'id' | 'source'>): string {
  return source ? streamingKey(source) : `local:${id}`;
}

/** The way back to where a row was found; null: it is a song of the library, or nothing but a catalog entry. */
export function selectionOf({ receipt, catalogTrack }: SearchResultRow): DiscoveredResultSelection | null {
  return receipt ?? (catalogTrack ? { kind: 'karaokenerds', track: catalogTrack } : null);
}

/** Numbers are compared faster than texts, and a search compares every song with every video. */
const songNumbers = new Map<string | null, number>([[null, 0]]);
const numbersOfRows = new WeakMap<SearchResultRow, number>();

/** The same for two recordings of one song, however they write it. 0 without an artist or a title: like no other. */
export function songNumber(artist: string, title: string): number {
  const identity = songSearchIdentity(artist, title);
  const number = songNumbers.get(identity) ?? songNumbers.size;
  songNumbers.set(identity, number);
  return number;
}

export function songNumberOf(row: SearchResultRow): number {
  const known = numbersOfRows.get(row);
  if (known !== undefined) return known;
  const number = songNumber(row.artist, row.title);
  numbersOfRows.set(row, number);
  return number;
}
