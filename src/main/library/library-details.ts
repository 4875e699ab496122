import { type LibraryMediaDetailsById, MAX_LIBRARY_METADATA_BATCH } from '../../bridges/library.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { MediaRecord } from '../store/media-rows.ts';
import type { LibraryMediaMetadata } from './library-media-metadata.ts';
import type { LibraryRunning } from './library-running.ts';

/** The details of the songs that a page shows. Songs without a file have none. */
export async function libraryDetails(
  { store, settings }: LibraryRunning,
  metadata: LibraryMediaMetadata,
  ids: unknown,
  dateOnly: unknown,
): Promise<LibraryMediaDetailsById | null> {
  const onlyDates = dateOnly ?? false;
  if (!isIdList(ids) || typeof onlyDates !== 'boolean') throw new Refusal('Invalid library metadata request.');
  const media = [...new Set(ids)].flatMap((id): readonly MediaRecord[] => {
    const row = store.media(id);
    const sourcePath = store.mediaSourcePath(id);
    return row === null ? [] : [{ ...row, ...(sourcePath !== null && { sourcePath }) }];
  });
  return metadata.load(media, settings.metadataTemplates, settings.metadataFormat, onlyDates);
}

function isIdList(ids: unknown): ids is readonly string[] {
  return (
    Array.isArray(ids) &&
    ids.length <= MAX_LIBRARY_METADATA_BATCH &&
    ids.every((id) => typeof id === 'string' && id.length >= 1 && id.length <= 200)
  );
}
