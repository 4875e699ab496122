/*
 * Hands guests pages of songs, from the library alone or together with what other sources find.
 * Either way the session is authenticated before the arguments are parsed, so a stranger is turned
 * away first. A search with enough letters goes on to the paged searches, and a shorter one falls
 * back to the library page. Both draw on the same `GuestSongs`.
 */
import type { VersionSourceId } from '../../../domain/songs/version-source.ts';
import type { GuestCatalogPage } from '../../../remote/guest-records.ts';
import { type CatalogPart, catalogPage, parseCatalogPart } from './catalog-page.ts';
import type { GuestAccess } from './guest-access.ts';
import { GuestSongs } from './guest-songs.ts';
import { PagedSearches } from './paged-searches.ts';
import { MIN_SEARCH } from './provider-search.ts';
import type { RemoteCatalog } from './remote-catalog.ts';

/** The songs that guests choose from, a page at a time. */
export class GuestCatalog {
  readonly #access: GuestAccess;
  readonly #remote: RemoteCatalog;
  readonly #songs: GuestSongs;
  readonly #paged: PagedSearches;

  constructor(access: GuestAccess, remote: RemoteCatalog) {
    this.#access = access;
    this.#remote = remote;
    // A function rather than a list, so that a change of the host's sources can be seen later.
    this.#songs = new GuestSongs(access, () => remote.sources());
    this.#paged = new PagedSearches(access, remote, this.#songs);
  }

  /** Where guests may take songs from. */
  sources(): readonly VersionSourceId[] {
    return this.#remote.sources();
  }

  /** The songs of the library. */
  catalog(session: unknown, offset: unknown, limit: unknown, query: unknown, scope: string): GuestCatalogPage {
    const guest = this.#access.authenticate(session, scope);
    return this.savedPage(guest.id, parseCatalogPart(offset, limit, query));
  }

  /** With what the other sources have. */
  async searchCatalog(
    session: unknown,
    offset: unknown,
    limit: unknown,
    query: unknown,
    scope: string,
  ): Promise<GuestCatalogPage> {
    const { id } = this.#access.authenticate(session, scope);
    const part = parseCatalogPart(offset, limit, query);
    if (part.query.length < MIN_SEARCH) return this.savedPage(id, part);
    // The session and scope go along with the id because a guest may be sent away while the search
    // waits.
    return this.#paged.page(session, id, part, scope);
  }

  /** For a guest who is known already. */
  savedPage(guestId: string, part: CatalogPart): GuestCatalogPage {
    const { offset, limit, query } = part;
    // One row more than asked for shows whether another page follows.
    const rows = this.#songs.part(query, offset, limit + 1);
    return catalogPage(this.#remote, guestId, this.#access.state().revision, part, rows);
  }
}
