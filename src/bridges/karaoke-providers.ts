import type { KaraFunSong, PartyTymeSong, ProviderSearchResult } from '../domain/library/online-songs.ts';
import { recordListener, request } from './members.ts';
import type { HostActionResult } from './show.ts';

/** The host's own subscription at a service. */
export interface ProviderAccountStatus {
  readonly state: 'disconnected' | 'connecting' | 'connected' | 'expired';
  /** "memory-only": the sign-in ends with this run. */
  readonly persistence: 'memory-only' | 'os-protected';
  /** One sentence on what went wrong; null: nothing. */
  readonly message: string | null;
  /** A saved sign-in can be tried again, or removed. */
  readonly retrySavedSignIn: boolean;
}

export interface PartyTymeStatus extends ProviderAccountStatus {
  /** Only then its songs can be played. */
  readonly premium: boolean;
}

export interface KaraFunRequestInput {
  readonly searchId: string;
  readonly catalog: string;
  readonly songId: string;
  readonly singerId: string | null;
  /** Of a duet. */
  readonly coSingerId?: string;
  /** Made by the page: the same question asked again adds nothing. */
  readonly requestId: string;
}

export interface PartyTymeRequestInput {
  readonly searchId: string;
  readonly videoId: string;
  readonly singerId: string | null;
  /** Made by the page: the same question asked again adds nothing. */
  readonly requestId: string;
}

const subscribe = recordListener<PartyTymeStatus>('host:partytyme-account');

const subscribeKaraFun = recordListener<ProviderAccountStatus>('host:karafun-account');

export const karaokeProviders = {
  karaFun: {
    status: {
      ...request<readonly [], ProviderAccountStatus>('host:karafun-status'),
      record: subscribeKaraFun.channel,
    },
    subscribe: subscribeKaraFun,
    /** On KaraFun's own page; resolves when that is closed again. */
    signIn: request<readonly [], void>('host:karafun-connect'),
    /** The same, with the form filled from a file that the host chooses. */
    signInWithCredentials: request<readonly [], void>('host:karafun-connect-file'),
    retrySavedSignIn: request<readonly [], void>('host:karafun-retry-sign-in'),
    /** Also forgets what was saved. */
    signOut: request<readonly [], void>('host:karafun-disconnect'),
    /** Ends the search before it, whose songs can no longer be asked for. */
    search: request<readonly [query: string], ProviderSearchResult<KaraFunSong>>('host:karafun-search'),
    request: request<readonly [input: KaraFunRequestInput], HostActionResult>('host:karafun-request'),
  },
  partyTyme: {
    status: { ...request<readonly [], PartyTymeStatus>('host:partytyme-status'), record: subscribe.channel },
    subscribe,
    /** With a file that the host chooses. */
    signIn: request<readonly [], void>('host:partytyme-connect'),
    retrySavedSignIn: request<readonly [], void>('host:partytyme-retry-sign-in'),
    /** Also forgets what was saved. */
    signOut: request<readonly [], void>('host:partytyme-disconnect'),
    /** Ends the search before it, whose songs can no longer be asked for. */
    search: request<readonly [query: string], ProviderSearchResult<PartyTymeSong>>('host:partytyme-search'),
    request: request<readonly [input: PartyTymeRequestInput], HostActionResult>('host:partytyme-request'),
  },
};
