import type { CatalogBrowseFilter } from '../domain/library/catalog-browse.ts';
import type { CollectionsSnapshot } from '../domain/library/collections.ts';
import type { CatalogPage, CatalogRequestTrack, DiscoveredResultSelection } from '../domain/library/online-songs.ts';
import { collections } from './collections.ts';
import { request } from './members.ts';
import type { HostActionResult } from './show.ts';

/** How the shared catalog answered when it was asked whether it is there. */
export interface CatalogStatus {
  readonly status: CatalogPage['status'];
  /** Absent: with the host's private profile. */
  readonly connectionMode?: 'public';
  readonly source?: 'remote' | 'cache';
  readonly lastSuccess?: number | null;
  readonly lastAttempt?: number | null;
  readonly fetchedAt?: number;
  readonly stale?: boolean;
  readonly recordCount?: number;
  readonly searchableCount?: number;
  readonly revision?: string | null;
  readonly cachePersisted?: boolean;
}

export interface CatalogRequestInput {
  readonly track: CatalogRequestTrack;
  readonly singerId: string | null;
  /** Made by the page: the same question asked again adds nothing. */
  readonly requestId: string;
}

export const communityCatalog = {
  searchCommunityCatalog: request<
    readonly [query: string, cursor?: string | null, filter?: CatalogBrowseFilter | null],
    CatalogPage
  >('host:karaokenerds-search'),
  getLatestCommunityTracks: request<readonly [cursor?: string], CatalogPage>('host:latest-community-tracks'),
  /** Null: the host chose none. Nothing is saved. */
  chooseSharedCatalogConfiguration: request<readonly [], string | null>('host:choose-catalog-config'),
  /** Without a path of the profile that is in use. */
  getSharedCatalogStatus: request<readonly [path?: string], CatalogStatus>('host:catalog-status'),
};

/** Songs that were found and aren't in the library yet. */
export const foundSongs = {
  requestCatalogTrack: request<readonly [input: CatalogRequestInput], HostActionResult>('host:request-catalog-track'),
  saveDiscoveredKjPick: {
    ...request<readonly [selection: DiscoveredResultSelection], CollectionsSnapshot>('host:save-discovered-kj-pick'),
    record: collections.getCollections.record,
  },
};
