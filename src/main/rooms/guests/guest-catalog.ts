import type { VersionSourceId } from '../../../domain/songs/version-source.ts';
import type { GuestCatalogPage } from '../../../remote/guest-records.ts';
import { type CatalogPart, catalogPage, parseCatalogPart } from './catalog-page.ts';
import { type CatalogRow, catalogRows } from './catalog-rows.ts';
import { catalogVersions } from './catalog-versions.ts';
import type { GuestAccess } from './guest-access.ts';
import { PagedSearches } from './paged-searches.ts';
import { MIN_SEARCH } from './provider-search.ts';
import type { RemoteCatalog } from './remote-catalog.ts';

/** The songs that guests choose from, a page at a time. */
export class GuestCatalog {
  readonly #access: GuestAccess;
  readonly #remote: RemoteCatalog;
  readonly #paged: PagedSearches;

  constructor(access: GuestAccess, remote: RemoteCatalog) {
    this.#access = access;
    this.#remote = remote;
    this.#paged = new PagedSearches(access, remote);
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
    const before = this.#access.state();
    const { search } = this.#remote;
    if (search.pagesKaraokeNerds(before) || (part.offset > 0 && this.#paged.has(id, scope, part.query))) {
      return this.#paged.page(session, part, scope);
    }
    const found = await search.find(part.query, before);
    this.#access.authenticate(session, scope);
    const state = this.#access.state();
    const settings = this.#access.settings();
    const { primary, fallback } = catalogRows(
      catalogVersions(state, part.query, settings, this.#remote.sources()),
      this.#remote.visible(state, found, settings),
    );
    return this.#pageOf(id, part, fallback.length === 0 ? primary : [...primary, ...fallback]);
  }

  /** For a guest who is known already. */
  savedPage(guestId: string, part: CatalogPart): GuestCatalogPage {
    const settings = this.#access.settings();
    return this.#pageOf(
      guestId,
      part,
      catalogVersions(this.#access.state(), part.query, settings, this.#remote.sources()),
    );
  }

  #pageOf(guestId: string, part: CatalogPart, list: readonly CatalogRow[]): GuestCatalogPage {
    const rows = list.slice(part.offset, part.offset + part.limit + 1);
    return catalogPage(this.#remote, guestId, this.#access.state().revision, part, rows);
  }
}
