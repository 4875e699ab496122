/*
 * Works out the brand, track number and catalog number that a row shows, from whichever of its
 * sources knows them. Texts like "SF-0123" go through `parseBrandTrackCode`, which the column
 * functions share. `brandNameOf` and `catalogNumberOf` build on `brandCodeOf`, so a change to the
 * order of sources there shows in all three columns. What is unknown becomes an empty string in
 * the columns, while the helpers use null or undefined so that `??` can go on to the next source.
 */
import type { SourceId } from '../settings/vocabularies.ts';
import { capturedMetadataValue } from './captured-metadata.ts';
import { karaokeBrand } from './karaoke-brands.ts';
import type { LibraryMediaDetails } from './media-details.ts';
import type { SearchResultRow } from './result-row.ts';
import { karaFunCatalogNumber } from './search-text.ts';

/* What the columns of a row say of its producer. `details` are those read from a local song's file; null: none yet. */

export interface BrandTrackCode {
  /** The brand's code, or what the text has in its place, in capitals. */
  readonly code: string;
  /** With its leading zeros. */
  readonly trackNumber?: string;
}

/** Reads "SF-0123", "sf 123" or only "sf". */
export function parseBrandTrackCode(text: string | undefined): BrandTrackCode | null {
  // NFKC turns full-width letters and digits into plain ones, which the patterns below need.
  const written = (text ?? '').trim().normalize('NFKC');
  // The whole text is tried first, since a known name may contain a space, which the pattern for a
  // prefix refuses.
  const known = karaokeBrand(written);
  if (known) return { code: known.code };
  // The number must reach the end of the text, so "AB-12-34" gives "AB-12" and "34". Without a
  // match the whole text becomes the prefix: "sbn" gives "SBN" and no number.
  const [, prefix = written, trackNumber] = /^([a-z0-9][\w-]{0,38}?)[-_ ](\d+)$/i.exec(written) ?? [];
  if (!/^[a-z0-9][\w-]{0,39}$/i.test(prefix) || !/[a-z]/i.test(prefix)) return null;
  if (trackNumber === undefined) return { code: prefix.toUpperCase() };
  // Aliases of a known brand share one code: "PTK-9" gives "PT" and "9". The number stays a string
  // to keep "0123" whole.
  return { code: karaokeBrand(prefix)?.code ?? prefix.toUpperCase(), trackNumber };
}

/** From the best source that has one. */
function djCodeOf(
  { djCode }: Pick<SearchResultRow, 'djCode'>,
  details: LibraryMediaDetails | null,
): BrandTrackCode | null {
  return (
    parseBrandTrackCode(details?.djCatalogNumber) ??
    parseBrandTrackCode(details?.filenameDjCode) ??
    parseBrandTrackCode(djCode)
  );
}

/**
 * A source without an entry here is looked up by its channel name in `brandCodeOf`.
 */
const PROVIDER_BRAND_CODES: Readonly<Partial<Record<SourceId, string>>> = {
  karafun: 'KV',
  partytyme: 'PT',
  sunfly: 'SF',
  stingray: 'SR',
};

export function brandCodeOf(row: SearchResultRow, details: LibraryMediaDetails | null): string {
  switch (row.resultProvider) {
    case 'local':
      // A readable code wins over the captured brand even if no known brand has it. The captured
      // brand gives a code only if it is a known one.
      return djCodeOf(row, details)?.code ?? karaokeBrand(captured(row, 'brand'))?.code ?? '';
    case 'karaokenerds': {
      const code = parseBrandTrackCode(row.catalogBrandCode ?? row.djCode)?.code;
      return code ?? (karaokeBrand(brandSlugOf(row)) ?? karaokeBrand(row.catalogBrandName))?.code ?? '';
    }
    default:
      return PROVIDER_BRAND_CODES[row.resultProvider] ?? karaokeBrand(row.channelName)?.code ?? '';
  }
}

export function trackNumberOf(row: SearchResultRow, details: LibraryMediaDetails | null): string {
  // Asked before the provider of the row. Songs of the other KaraFun catalog get no number.
  if (row.source?.provider === 'karafun') return row.source.catalog === 'catalog' ? row.source.songId : '';
  if (row.resultProvider === 'karaokenerds') return parseBrandTrackCode(row.catalogNumber)?.trackNumber ?? '';
  if (row.resultProvider !== 'local') return '';
  // What was read from the file goes before what the row has saved: with "SBN-7" in the file name
  // and "SF-1" as the row's code, the number is "7".
  return (
    parseBrandTrackCode(details?.djCatalogNumber)?.trackNumber ??
    details?.filenameTrackNumber ??
    parseBrandTrackCode(details?.filenameDjCode)?.trackNumber ??
    row.trackNumber ??
    parseBrandTrackCode(row.djCode)?.trackNumber ??
    ''
  );
}

export function brandNameOf(row: SearchResultRow, details: LibraryMediaDetails | null): string {
  const brand = captured(row, 'brand');
  // A captured brand goes before any code. "ptk" becomes "Party Tyme", an unknown brand stays as
  // written.
  if (brand !== null) return karaokeBrand(brand)?.name ?? brand;
  const isCommunity = row.resultProvider === 'karaokenerds';
  // `||` is needed here: for rows of other providers the left side is false, and an empty catalog
  // name must also lead on to the known brands.
  const name = (isCommunity && row.catalogBrandName) || karaokeBrand(brandCodeOf(row, details))?.name;
  return name ?? (isCommunity ? brandSlugOf(row) : undefined) ?? '';
}

export function catalogNumberOf(row: SearchResultRow, details: LibraryMediaDetails | null): string {
  if (row.source?.provider === 'karafun') return karaFunCatalogNumber(row.source) ?? '';
  if (row.resultProvider === 'karaokenerds') return row.catalogNumber ?? '';
  if (row.resultProvider !== 'local') return '';
  // A number written in the tags or captured is shown unchanged, even where its prefix isn't the
  // code that the brand column shows.
  const written = details?.djCatalogNumber ?? captured(row, 'catalog number');
  if (written !== null) return written;
  const parts = [brandCodeOf(row, details), trackNumberOf(row, details)];
  // Both halves are needed: "SF" and "0123" make "SF-0123", but a lone "4" gives an empty cell.
  return parts.includes('') ? '' : parts.join('-');
}

/** The brand as the community catalog names it in addresses. */
export function brandSlugOf({ source }: Pick<SearchResultRow, 'source'>): string | undefined {
  return source?.provider === 'youtube' ? source.brandSlug : undefined;
}

function captured({ metadataFields }: SearchResultRow, key: string): string | null {
  return capturedMetadataValue(metadataFields, key);
}
