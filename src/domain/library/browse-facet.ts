import { brandNames, browseKey, type CatalogBrowseFilter, parseCatalogBrowseFilter } from './catalog-browse.ts';
import type { LibraryMediaDetails } from './media-details.ts';
import { brandCodeOf, brandNameOf, brandSlugOf } from './result-brand.ts';
import type { SearchResultRow } from './result-row.ts';

export interface BrandFacet {
  readonly kind: 'brand';
  readonly label: string;
  /** Its code, or its slug. */
  readonly brand?: string;
  /** Its name in the community catalog, which may not know the code. */
  readonly slug?: string;
  /** The row that it was taken from. */
  readonly selectedId?: string;
}

/** Everything by one artist or of one brand is looked at, in place of a search by words. */
export type BrowseFacet = { readonly kind: 'artist'; readonly label: string } | BrandFacet;

/** Null: nobody knows the brand of this recording. */
export function browseFacetFor(row: SearchResultRow, details: LibraryMediaDetails | null): BrandFacet | null {
  const code = brandCodeOf(row, details);
  const slug = row.resultProvider === 'karaokenerds' ? brandSlugOf(row) : undefined;
  const label = brandNameOf(row, details) || code || slug;
  const brand = code || slug;
  return label ? { kind: 'brand', label, ...(brand && { brand }), ...(slug && { slug }), selectedId: row.id } : null;
}

/** What a catalog is asked for while browsing, one after the other until it finds something. */
export function browseFiltersOf(facet: BrowseFacet | null): readonly CatalogBrowseFilter[] {
  if (!facet) return [];
  const wanted =
    facet.kind === 'artist' ? [{ artist: facet.label }] : namesInCatalog(facet).map((brand) => ({ brand }));
  return wanted.flatMap((filter) => parseCatalogBrowseFilter(filter) ?? []);
}

function namesInCatalog({ label, brand, slug }: BrandFacet): readonly string[] {
  if (slug) return [slug];
  return brand ? [...new Set([brand, ...brandNames(label)])] : [];
}

export function matchesBrowseFacet(
  facet: BrowseFacet,
  row: SearchResultRow,
  details: LibraryMediaDetails | null,
): boolean {
  if (facet.kind === 'artist') return browseKey(row.artist) === browseKey(facet.label);
  if (row.id === facet.selectedId) return true;
  const own = browseFacetFor(row, details);
  if (!own) return false;
  const isSameBrand =
    own.brand !== undefined && facet.brand !== undefined && browseKey(own.brand) === browseKey(facet.brand);
  return isSameBrand || browseKey(own.label) === browseKey(facet.label);
}
