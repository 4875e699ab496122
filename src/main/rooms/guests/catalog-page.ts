/*
 * Checks which part of the song list a guest asks for and builds that page. The numbers and the
 * query pass `parseCatalogPart` first, and `catalogPage` relies on its limits. Found candidates
 * become items through `remote`, issued for this one guest, while saved songs are converted here.
 */
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { recordingKeyFor } from '../../../domain/songs/recording-key.ts';
import { sourceForVersion } from '../../../domain/songs/version-source.ts';
import type { GuestCatalogItem, GuestCatalogPage } from '../../../remote/guest-records.ts';
import { validCatalogQuery } from '../../../remote/guest-text.ts';
import { type CatalogRow, isCandidate } from './catalog-rows.ts';
import { guestDenied } from './guest-access.ts';
import type { RemoteCatalog } from './remote-catalog.ts';

const MOST_ITEMS = 100;

/** What a guest wants to see of which list. */
export interface CatalogPart {
  readonly offset: number;
  readonly limit: number;
  /** Trimmed; empty for all songs. */
  readonly query: string;
}

export function parseCatalogPart(offset: unknown, limit: unknown, query: unknown): CatalogPart {
  // A limit of 0 would give a page whose `nextOffset` is its own offset, and a phone would never
  // get on.
  if (!isCount(offset) || !isCount(limit) || limit < 1 || limit > MOST_ITEMS || !validCatalogQuery(query)) {
    throw guestDenied();
  }
  return { offset, limit, query: query.trim() };
}

/** `rows`: from `offset` on. Those after the page only tell that there are more. */
export function catalogPage(
  remote: RemoteCatalog,
  guestId: string,
  revision: number,
  { offset, limit }: CatalogPart,
  rows: readonly CatalogRow[],
): GuestCatalogPage {
  const items = rows.slice(0, limit).map((row) => (isCandidate(row) ? remote.issue(guestId, row) : savedItem(row)));
  // One row beyond the limit is enough: for offset 100 and limit 50, 51 rows give 150, and 50 rows
  // give null.
  return { revision, items, nextOffset: rows.length > limit ? offset + limit : null };
}

function savedItem(version: LibraryVersion): GuestCatalogItem {
  const { id, title, artist } = version;
  const recordingId = recordingKeyFor(version.source, null);
  // Without a recording key the field is left out, not sent as null.
  return { id, title, artist, source: sourceForVersion(version), ...(recordingId !== null && { recordingId }) };
}

function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && Number(value) >= 0;
}
