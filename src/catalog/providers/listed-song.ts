import type { ProviderCatalogSong } from '../../domain/library/online-songs.ts';
import { foldSearchText } from '../../domain/library/search-text.ts';

/** A song of a list that is searched here. */
export interface ListedSong {
  readonly song: ProviderCatalogSong;
  /** Everything that it is found by, folded. */
  readonly text: string;
}

/** A list that isn't as it should be: no part of it is shown. */
export class UnfitList extends Error {}

export type LoadedList = readonly ListedSong[];

export function listed(song: ProviderCatalogSong): ListedSong {
  return { song, text: foldSearchText([song.id, song.artist ?? '', song.title].join(' ')) };
}

/** Nobody leads the host anywhere by the name of a song. */
export function namesAddress(value: string): boolean {
  return /https?:\/\//i.test(value);
}

export const UNKNOWN_FACTS = {
  durationSeconds: null,
  language: null,
  webUrl: null,
  playbackAvailable: false,
} as const;
