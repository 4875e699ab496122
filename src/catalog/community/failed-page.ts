import type { CatalogPage, CatalogPageStatus } from '../../domain/library/online-songs.ts';

/** Also for "ready": nothing was to be found. */
export function failedPage(status: CatalogPageStatus): CatalogPage {
  return { status, tracks: [], limited: false, lastSuccess: null };
}
