import type { YouTubeSearchResult } from '../domain/library/online-songs.ts';
import { request } from './members.ts';
import type { HostActionResult } from './show.ts';

export interface YouTubeRequestInput {
  readonly searchId: string;
  readonly videoId: string;
  readonly singerId: string | null;
  /** Made by the page: the same question asked again adds nothing. */
  readonly requestId: string;
}

/** What an export of the host's subscriptions has brought. */
export interface ImportedSubscriptions {
  /** Ids of channels, each once. */
  readonly channels: readonly string[];
  /** So many rows name none, or one again. */
  readonly ignored: number;
}

export const youtubeSearch = {
  youtubeSearch: {
    /** Ends the search before it, whose songs can no longer be asked for. */
    search: request<readonly [query: string], YouTubeSearchResult>('host:youtube-search'),
    cancel: request<readonly [], void>('host:youtube-search-cancel'),
    request: request<readonly [input: YouTubeRequestInput], HostActionResult>('host:youtube-search-request'),
    /** Null: the host chose no file. Nothing is saved. */
    importSubscriptions: request<readonly [], ImportedSubscriptions | null>('host:youtube-subscriptions-import'),
  },
  /** In a window of its own, for the host alone. */
  openCommunityVideo: request<readonly [videoId: string], HostActionResult>('host:karaokenerds-open-video'),
};
