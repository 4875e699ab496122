/*
 * Looks up the stored rows of the requested ids and has their files read, passing on the null that
 * means too many loads are running.
 */
import type { LibraryMediaDetailsById } from '../../bridges/library.ts';
import type { MediaRecord } from '../store/media-rows.ts';
import type { LibraryMediaMetadata } from './library-media-metadata.ts';
import type { LibraryRunning } from './library-running.ts';

/** The details of the songs that a page shows. Songs without a file have none. */
export async function libraryDetails(
  { store, settings }: LibraryRunning,
  metadata: LibraryMediaMetadata,
  ids: readonly string[],
  onlyDates: boolean,
): Promise<LibraryMediaDetailsById | null> {
  // A repeated id is looked up once, and an id without a row is left out of the answer. sourcePath
  // is added only when there is one.
  const media = [...new Set(ids)].flatMap((id): readonly MediaRecord[] => {
    const row = store.media(id);
    const sourcePath = store.mediaSourcePath(id);
    return row === null ? [] : [{ ...row, ...(sourcePath !== null && { sourcePath }) }];
  });
  return metadata.load(media, settings.metadataTemplates, settings.metadataFormat, onlyDates);
}
