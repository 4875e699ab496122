/*
 * Sorts the found songs by the active column in two passes. The first uses what the rows say
 * without their files; songs whose value is unsure are then looked up, and the order is made again
 * with the answers. Until `loading` ends, rows can therefore still move.
 */
import { useMemo } from 'react';
import type { LibraryMediaDetails } from '../../../../src/domain/library/media-details.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { activeLibrarySort } from '../../../../src/domain/library/result-sort.ts';
import { useHost, useHostState } from '../host/host.ts';
import { type Details, useBatchedLookup } from './batched-lookup.ts';
import { librarySort, mediaDetailsRevision } from './library-search.ts';
import { cellReader } from './result-columns.ts';
import { cellsOf, sortResults, unsureSongs } from './sort-results.ts';

export interface SortedSongs {
  readonly rows: readonly SearchResultRow[];
  /** What the sort had to read of the songs' files. */
  readonly details: Details<LibraryMediaDetails>;
  /** Not all of it is read yet: the order will change. */
  readonly loading: boolean;
}

const NONE: readonly never[] = [];

export function useSortedSongs(found: readonly SearchResultRow[]): SortedSongs {
  const { bridge } = useHost();
  const fileNames = useHostState((state) => state.fileNames);
  const revision = useHostState(mediaDetailsRevision);
  const sort = useHostState(librarySort);
  const active = useMemo(() => activeLibrarySort(sort), [sort]);
  const field = active?.field ?? null;

  // Runs parallel to `found`: `cells[3]` belongs to `found[3]`. Both must be passed on in the same
  // order.
  const cells = useMemo(() => (field === null ? NONE : cellsOf(field, found, fileNames)), [found, field, fileNames]);
  const unsure = useMemo(
    () => (field === null ? NONE : unsureSongs(field, found, cells, fileNames)),
    [found, field, cells, fileNames],
  );
  // Dates have a bridge call of their own. The flag is also part of the lookup's revision, which
  // thus changes when the sort moves between the date and another column.
  const onlyDates = field === 'date';
  const { values: details, loading } = useBatchedLookup(
    unsure,
    `${revision} ${onlyDates}`,
    onlyDates ? bridge.getLibraryDates : bridge.getLibraryMetadata,
  );

  const rows = useMemo(() => {
    // Without an active sort the rows keep the order they were found in.
    if (!active) return found;
    if (details.size === 0) return sortResults(found, cells, active);
    const read = cellReader(active.field);
    // A row whose file has answered is read anew with its details; the others keep their cell from
    // the first pass.
    const known = found.map((row, place) => {
      const file = details.get(row.id);
      return file ? read(row, file, fileNames) : (cells[place] ?? null);
    });
    return sortResults(found, known, active);
  }, [found, cells, active, details, fileNames]);
  return { rows, details, loading };
}
