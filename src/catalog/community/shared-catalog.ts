import { randomUUID } from 'node:crypto';
import type { CatalogBrowseFilter } from '../../domain/library/catalog-browse.ts';
import type { CatalogPage, CatalogTrack } from '../../domain/library/online-songs.ts';
import { hasControlCharacters } from '../../shared/control-characters.ts';
import { Refusal } from '../../shared/refusal.ts';
import { type CatalogProfile, readCatalogProfile } from './catalog-profile.ts';
import { failedPage } from './failed-page.ts';
import type { SharedPage, SharedSong, SharedSummary } from './shared-answers.ts';
import {
  type ReadyAnswer,
  type SharedAnswer,
  SharedClient,
  type SharedQuery,
  type SharedTrouble,
} from './shared-client.ts';

/** The public catalog, or the file of a private profile. */
export type SharedAccess = CatalogProfile | string;

interface Connection {
  readonly profile: string;
  readonly client: SharedClient;
  /** Begins the cursors of its pages: another profile's lead nowhere. */
  readonly mark: string;
}

/** Gives the next page of an artist or a brand, always from the same catalog. */
export type BrowseCatalog = (
  filter: CatalogBrowseFilter,
  cursor: string | null,
  signal: AbortSignal,
) => Promise<SharedPage | SharedTrouble>;

/**
 * The Karaoke Nerds catalog on the internet. The profile is read anew for each question, so that the host may replace it
 * at any time; a connection lasts as long as it says the same.
 */
export class SharedCatalog {
  readonly #file: string;
  readonly #closing = new AbortController();
  #connection: Connection | null = null;
  #reads = 0;
  /** The latest read whose profile is connected. */
  #connectedBy = 0;

  /** `file`: for saved answers; those of other profiles lie beside it. */
  constructor(file: string) {
    this.#file = file;
  }

  /** `cursor`: null for the first page. `keeps`: the answer is saved for nights without a line. */
  async search(
    access: SharedAccess,
    query: string,
    browse: CatalogBrowseFilter | null,
    cursor: string | null,
    keeps: boolean,
  ): Promise<CatalogPage> {
    if (query.length > 200 || hasControlCharacters(query) || (!browse && query.trim().length < 2)) {
      throw new Refusal('Enter at least two characters, up to 200.');
    }
    const connection = await this.#connect(access);
    if (typeof connection === 'string') return failedPage(connection);
    const beginning = `${connection.mark}_`;
    if (cursor !== null && !cursor.startsWith(beginning)) return failedPage('invalid-request');
    const inCatalog = cursor?.slice(beginning.length) ?? null;
    const answer = await connection.client.search(queryOf(browse ?? query.trim(), inCatalog), keeps);
    if (this.#connection !== connection) return failedPage('unavailable');
    return answer.status === 'ready' ? pageOf(answer, beginning) : failedPage(answer.status);
  }

  /** For whole brands and artists. Null: the profile can't be read. */
  async openBrowsing(access: SharedAccess): Promise<BrowseCatalog | null> {
    const profile = await profileOf(access);
    if (!profile) return null;
    const client = this.#clientOf(profile, '');
    return (filter, cursor, signal) => client.browse(queryOf(filter, cursor), signal);
  }

  /** `isInUse`: false for a profile that the host only tries. */
  async status(
    access: SharedAccess,
    isInUse: boolean,
  ): Promise<SharedAnswer<SharedSummary> | { readonly status: 'configuration-error' }> {
    if (isInUse) {
      const connection = await this.#connect(access);
      if (typeof connection === 'string') return { status: connection };
      const answer = await connection.client.status();
      return this.#connection === connection ? answer : { status: 'unavailable' };
    }
    const profile = await profileOf(access);
    return profile ? this.#clientOf(profile, '.status').status() : { status: 'configuration-error' };
  }

  close(): void {
    this.#closing.abort();
  }

  async #connect(access: SharedAccess): Promise<Connection | 'configuration-error' | 'unavailable'> {
    this.#reads += 1;
    const read = this.#reads;
    const profile = await profileOf(access);
    if (!profile) return 'configuration-error';
    const name = JSON.stringify([profile.origin, profile.token]);
    if (this.#connection?.profile !== name) {
      // A slow read brings what no longer holds.
      if (read < this.#connectedBy) return 'unavailable';
      this.#connection = { profile: name, client: this.#clientOf(profile, ''), mark: randomUUID() };
    }
    this.#connectedBy = Math.max(this.#connectedBy, read);
    return this.#connection;
  }

  #clientOf(profile: CatalogProfile, use: '' | '.status'): SharedClient {
    const file = `${this.#file}${profile.token === null ? '.public' : ''}${use}`;
    return new SharedClient(profile, file, this.#closing.signal);
  }
}

function queryOf(wanted: string | CatalogBrowseFilter, cursor: string | null): SharedQuery {
  const nothing = { query: '', artist: '', brandSlug: '', cursor };
  if (typeof wanted === 'string') return { ...nothing, query: wanted };
  return 'artist' in wanted ? { ...nothing, artist: wanted.artist } : { ...nothing, brandSlug: wanted.brand };
}

async function profileOf(access: SharedAccess): Promise<CatalogProfile | null> {
  return typeof access === 'string' ? readCatalogProfile(access) : access;
}

function pageOf({ value, source, ...answer }: ReadyAnswer<SharedPage>, beginning: string): CatalogPage {
  const { items, nextCursor, lastSuccess, revision } = value;
  return {
    ...answer,
    tracks: items.map(trackOf),
    limited: nextCursor !== null,
    nextCursor: nextCursor && beginning + nextCursor,
    lastSuccess,
    revision,
    source: source === 'cache' ? 'offline-cache' : 'shared',
  };
}

function trackOf({ brandSlug, uploadDate: _, publicationDate: __, ...song }: SharedSong): CatalogTrack {
  return {
    ...song,
    id: song.youtubeId,
    brand: brandSlug || (song.brandCode ?? null),
    ...(brandSlug !== '' && { brandSlug }),
  };
}
