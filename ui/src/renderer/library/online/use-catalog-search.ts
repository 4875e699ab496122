import { useCallback } from 'react';
import type { CatalogBrowseFilter } from '../../../../../src/domain/library/catalog-browse.ts';
import { useHost } from '../../host/host.ts';
import { type CatalogPages, UNAVAILABLE_CATALOG, useCatalogPages } from './catalog-pages.ts';
import { type Search, type SearchInput, useSearch } from './use-search.ts';

export type CatalogSearch = CatalogPages & Pick<Search<unknown>, 'phase' | 'restart'>;

/** Searches the Karaoke Nerds catalog. `browsed`, the same at each drawing: only songs of this artist or brand. */
export function useCatalogSearch(
  input: Omit<SearchInput<unknown>, 'ask' | 'mayBeLetter'>,
  browsed: CatalogBrowseFilter | null = null,
): CatalogSearch {
  const { searchCommunityCatalog } = useHost().bridge;
  const ask = useCallback(
    (query: string) => searchCommunityCatalog(query, null, browsed),
    [searchCommunityCatalog, browsed],
  );
  const { phase, answer, restart } = useSearch({ ...input, ask, mayBeLetter: browsed !== null });
  const first = answer ?? (phase === 'complete' ? UNAVAILABLE_CATALOG : null);
  const pages = useCatalogPages(first, (cursor) => searchCommunityCatalog(input.query.trim(), cursor, browsed));
  // The pages that follow are those of the answer to come.
  return { phase, restart, ...pages, loading: pages.loading || (first !== null && phase !== 'complete') };
}
