import { basename } from 'node:path';
import { capturedMetadataValue } from '../../../domain/library/captured-metadata.ts';
import { fullProducerCatalogNumber } from '../../../domain/library/catalog-number.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import type { CatalogTag } from '../../library/catalog-evidence.ts';

/** "SF-0123 - Artist - Title.mp4": what stands before the first dash with spaces around it. */
const IN_FILE_NAME = /^([a-z\d][\w-]{0,38}?[- _]\d+) - /i;

/**
 * The producer's number of a song of the host's. Null: nothing tells it, or its tag, its details and its file's name don't
 * agree.
 */
export function localCatalogNumber(version: LibraryVersion, path: string, { catalogTag }: CatalogTag): string | null {
  const tagged = catalogTag === null ? null : fullNumber(catalogTag);
  if (version.metadataAmbiguous || (catalogTag !== null && tagged === null)) return null;
  const [, named] = IN_FILE_NAME.exec(basename(path)) ?? [];
  const numbers = new Set([
    tagged,
    fullNumber(capturedMetadataValue(version.metadataFields, 'catalog number')),
    fullNumber(version.djCode),
    trackNumberInFull(version),
    fullNumber(named),
  ]);
  numbers.delete(null);
  const [number = null, ...others] = numbers;
  return others.length === 0 ? number : null;
}

/** Some write a space or an underscore before the digits. */
function fullNumber(text: string | null | undefined): string | null {
  return fullProducerCatalogNumber(text?.trim().replace(/[- _](\d+)$/, '-$1'));
}

function trackNumberInFull({ djCode, trackNumber }: LibraryVersion): string | null {
  const code = djCode?.trim();
  if (!code || !/^\d+$/.test(trackNumber ?? '')) return null;
  const prefix = fullNumber(code)?.replace(/-\d+$/, '') ?? code;
  return fullProducerCatalogNumber(`${prefix}-${trackNumber}`);
}
