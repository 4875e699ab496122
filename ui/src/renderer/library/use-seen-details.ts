import { useCallback, useEffect, useMemo, useRef, useState } from 'react';
import type { LibraryMediaDetails } from '../../../../src/domain/library/media-details.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { useHost, useHostState } from '../host/host.ts';
import { type Details, useBatchedLookup } from './batched-lookup.ts';
import { mediaDetailsRevision } from './library-search.ts';
import { isReadFromFile } from './result-columns.ts';
import { SONG_ROW_HEIGHT } from './song-row.tsx';

/** So many rows at once come into view for the lookup. */
const STEP = 16;
/** Nothing is read of what only passes by while the host scrolls or types: each file takes a process of its own. */
const REST_MS = 150;

const NONE: readonly SearchResultRow[] = [];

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
  const top = useRef(0);
  const [resting, setResting] = useState({ rows: NONE, start: 0 });
  const rest = useRef<ReturnType<typeof setTimeout>>(undefined);
  const waitForRest = useCallback(() => {
    clearTimeout(rest.current);
    rest.current = setTimeout(() => {
      setResting({ rows, start: Math.floor(top.current / SONG_ROW_HEIGHT / STEP) * STEP });
    }, REST_MS);
  }, [rows]);
  useEffect(() => {
    waitForRest();
    return () => clearTimeout(rest.current);
  }, [waitForRest]);
  const ids = useMemo(() => {
    const seen = isNeeded ? resting.rows.slice(resting.start, resting.start + STEP + mostSeen) : [];
    return seen.filter(({ id, resultProvider }) => resultProvider === 'local' && fileNames[id]).map(({ id }) => id);
  }, [resting, mostSeen, isNeeded, fileNames]);
  const { values } = useBatchedLookup(ids, useHostState(mediaDetailsRevision), bridge.getLibraryMetadata);
  return {
    details: values,
    look(scrolled) {
      top.current = scrolled;
      waitForRest();
    },
  };
}
