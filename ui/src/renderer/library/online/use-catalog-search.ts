import { useCallback } from 'react';
import type { CatalogBrowseFilter } from '../../../../../src/domain/library/catalog-browse.ts';
import { useHost } from '../../host/host.ts';
import { type CatalogPages, UNAVAILABLE_CATALOG, useCatalogPages } from './catalog-pages.ts';
import { type Search, type SearchInput, useSearch } from './use-search.ts';

export type CatalogSearch = CatalogPages & Pick<Search<unknown>, 'phase' | 'restart'>;

const NOTHING_BROWSED: readonly never[] = [];

/**
 * Searches the Karaoke Nerds catalog. `browsed`, the same at each drawing: only songs of this artist or brand, under the
 * first of these names that it knows.
 */
export function useCatalogSearch(
  input: Omit<SearchInput<unknown>, 'ask' | 'mayBeLetter'>,
  browsed: readonly CatalogBrowseFilter[] = NOTHING_BROWSED,
): CatalogSearch {
  const { searchCommunityCatalog } = useHost().bridge;
  const ask = useCallback(
    async (query: string) => {
      const [filter = null, ...others] = browsed;
      let found = { filter, page: await searchCommunityCatalog(query, null, filter) };
      for (const other of others) {
        const { status, tracks, limited } = found.page;
        if (status !== 'ready' || tracks.length > 0 || limited) break;
        found = { filter: other, page: await searchCommunityCatalog(query, null, other) };
      }
      return found;
    },
    [searchCommunityCatalog, browsed],
  );
  const { phase, answer, restart } = useSearch({ ...input, ask, mayBeLetter: browsed.length > 0 });
  const first = answer?.page ?? (phase === 'complete' ? UNAVAILABLE_CATALOG : null);
  const pages = useCatalogPages(first, (cursor) =>
    searchCommunityCatalog(input.query.trim(), cursor, answer?.filter ?? null),
  );
  // The pages that follow are those of the answer to come.
  return { phase, restart, ...pages, loading: pages.loading || (first !== null && phase !== 'complete') };
}
