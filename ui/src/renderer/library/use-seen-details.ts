import { useEffect, useMemo, useRef, useState } from 'react';
import type { LibraryMediaDetails } from '../../../../src/domain/library/media-details.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { useHost, useHostState } from '../host/host.ts';
import { type Details, useBatchedLookup } from './batched-lookup.ts';
import { mediaDetailsRevision } from './library-search.ts';
import { isReadFromFile } from './result-columns.ts';
import { SONG_ROW_HEIGHT } from './song-row.tsx';

/** So many rows at once come into view for the lookup. */
const STEP = 16;
/**
 * Nothing is read of what only passes by: each file takes a process of its own, and starting one holds up the whole
 * application.
 */
const REST_MS = 150;

export interface SeenDetails {
  readonly details: Details<LibraryMediaDetails>;
  /** The list is scrolled down so far, in pixels. */
  readonly look: (top: number) => void;
}

/** What the columns need of the songs' files, read for the part of the list that the host looks at. */
export function useSeenDetails(rows: readonly SearchResultRow[]): SeenDetails {
  const { bridge } = useHost();
  const fileNames = useHostState((state) => state.fileNames);
  const isNeeded = useHostState(
    // The date also tells whether a song is new.
    ({ settings }) => settings.latestTrackDays > 0 || settings.libraryResultFields.some(isReadFromFile),
  );
  const mostSeen = useHostState((state) => Math.ceil(state.windowHeight / SONG_ROW_HEIGHT));
  const [scrolled, setScrolled] = useState(0);
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(rest.current), []);
  const start = scrolled < rows.length ? scrolled : 0;
  const ids = useMemo(() => {
    const seen = isNeeded ? rows.slice(start, start + STEP + mostSeen) : [];
    return seen.filter(({ id, resultProvider }) => resultProvider === 'local' && fileNames[id]).map(({ id }) => id);
  }, [rows, start, mostSeen, isNeeded, fileNames]);
  const { values } = useBatchedLookup(ids, useHostState(mediaDetailsRevision), bridge.getLibraryMetadata);
  return {
    details: values,
    look(top) {
      clearTimeout(rest.current);
      rest.current = setTimeout(() => setScrolled(Math.floor(top / SONG_ROW_HEIGHT / STEP) * STEP), REST_MS);
    },
  };
}
