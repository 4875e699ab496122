import { hasControlCharacters } from '../../shared/control-characters.ts';
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import { isPlainText } from '../songs/text-key.ts';

/** Lists every song of one artist or one brand of a catalog. */
export type CatalogBrowseFilter = { readonly artist: string } | { readonly brand: string };

const BRAND_SLUG = /^[A-Za-z0-9][A-Za-z0-9_-]{0,199}$/;

/** The name by which the community catalogs know a brand. */
export function isBrandSlug(value: unknown): value is string {
  return typeof value === 'string' && BRAND_SLUG.test(value);
}

export function parseCatalogBrowseFilter(value: unknown): CatalogBrowseFilter | null {
  if (!isRecord(value)) return null;
  if (hasExactKeys(value, ['brand'])) return isBrandSlug(value.brand) ? { brand: value.brand } : null;
  if (!hasExactKeys(value, ['artist']) || typeof value.artist !== 'string') return null;
  if (value.artist.length > 200 || hasControlCharacters(value.artist)) return null;
  const artist = value.artist.trim();
  return artist === '' ? null : { artist };
}

/** Artists and brands are the same when their keys are. */
export function browseKey(text: string): string {
  if (isPlainText(text)) return text.toLowerCase();
  return text
    .normalize('NFKD')
    .replace(/\p{M}+/gu, '')
    .toLowerCase()
    .trim()
    .replace(/\s+/g, ' ');
}
