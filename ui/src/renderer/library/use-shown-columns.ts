import { type RefObject, useLayoutEffect, useMemo, useState } from 'react';
import type { LibraryMediaDetails } from '../../../../src/domain/library/media-details.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { useHostState } from '../host/host.ts';
import type { Details } from './batched-lookup.ts';
import { cellReader, columnTracks, formatResultCell } from './result-columns.ts';

/** These columns are there only while a song has something in them. */
const SPARSE_COLUMNS: readonly string[] = ['bpm', 'key'];
/** Nearly every song has these, so they have their place before its file is read. */
const EXPECTED_COLUMNS: readonly string[] = ['artist', 'duration', 'source', 'date'];
/** So much wider than its columns must be is a list in which titles can be read whole. */
const ROOM_FOR_TITLES = 300;
/** Of the other columns the first songs speak for all, and those whose files were read. */
const SONGS_TO_JUDGE = 500;

/**
 * The chosen columns, but where titles need the room without those that are empty. A column that once had something in
 * it stays, or columns would come and go with each letter of a search. `details` are those read from the songs' files,
 * first those of the songs in sight.
 */
export function useShownColumns(
  list: RefObject<HTMLElement | null>,
  rows: readonly SearchResultRow[],
  details: readonly Details<LibraryMediaDetails>[],
): readonly string[] {
  const chosen = useHostState(({ settings }) => settings.libraryResultFields);
  const fileNames = useHostState((state) => state.fileNames);
  const [used, setUsed] = useState<ReadonlySet<string>>(new Set(['title']));
  const isNarrow = useIsNarrower(list, columnTracks(chosen).minimumWidth + ROOM_FOR_TITLES);

  const filled = useMemo(() => {
    const detailsOf = (id: string) => details.find((known) => known.has(id))?.get(id) ?? null;
    const speakers = rows.filter(({ id }, place) => place < SONGS_TO_JUDGE || details[0]?.has(id));
    return chosen.filter((column) => {
      if (used.has(column) && !SPARSE_COLUMNS.includes(column)) return true;
      const read = cellReader(column);
      const judged = SPARSE_COLUMNS.includes(column) ? rows : speakers;
      return judged.some((row) => formatResultCell(column, read(row, detailsOf(row.id), fileNames)) !== '');
    });
  }, [chosen, rows, details, fileNames, used]);
  // One that the host adds is there at once.
  const [before, setBefore] = useState(chosen);
  if (before !== chosen) setBefore(chosen);
  const found = [...filled, ...chosen.filter((column) => !before.includes(column))];
  if (found.some((column) => !used.has(column))) setUsed(new Set([...used, ...found]));

  const areFilesRead = (details[0]?.size ?? 0) > 0;
  return useMemo(
    () =>
      chosen.filter((column) => {
        if (filled.includes(column)) return true;
        if (SPARSE_COLUMNS.includes(column)) return false;
        return !isNarrow || (!areFilesRead && EXPECTED_COLUMNS.includes(column));
      }),
    [chosen, filled, isNarrow, areFilesRead],
  );
}

function useIsNarrower(element: RefObject<HTMLElement | null>, width: number): boolean {
  const [isNarrower, setNarrower] = useState(false);
  useLayoutEffect(() => {
    const { current } = element;
    if (!current) return;
    const look = () => setNarrower(current.clientWidth < width);
    look();
    const observer = new ResizeObserver(look);
    observer.observe(current);
    return () => observer.disconnect();
  }, [element, width]);
  return isNarrower;
}
