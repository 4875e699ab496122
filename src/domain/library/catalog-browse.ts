import { hasControlCharacters } from '../../shared/control-characters.ts';
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import { isBrandSlug } from '../songs/streaming-source.ts';
import { isPlainText } from '../songs/text-key.ts';
import { karaokeBrand } from './karaoke-brands.ts';

/** Lists every song of one artist or one brand of a catalog. */
export type CatalogBrowseFilter = { readonly artist: string } | { readonly brand: string };

export function parseCatalogBrowseFilter(value: unknown): CatalogBrowseFilter | null {
  if (!isRecord(value)) return null;
  if (hasExactKeys(value, ['brand'])) return isBrandSlug(value.brand) ? { brand: value.brand } : null;
  if (!hasExactKeys(value, ['artist']) || typeof value.artist !== 'string') return null;
  if (value.artist.length > 200 || hasControlCharacters(value.artist)) return null;
  const artist = value.artist.trim();
  return artist === '' ? null : { artist };
}

/** What a catalog may call a brand, in the order in which to ask for it: its code, what is written, or the slug of that. */
export function brandNames(written: string): readonly string[] {
  const brand = karaokeBrand(written);
  const slugs = [written, brand?.name ?? written].map((name) =>
    browseKey(name)
      .split(/[^\p{L}\p{N}]+/u)
      .filter(Boolean)
      .join('-'),
  );
  return [...new Set([brand?.code ?? written, written, ...slugs])].filter(Boolean);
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
