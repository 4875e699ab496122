import { useMemo } from 'react';
import { buildLibraryResults } from '../../../../src/domain/library/library-results.ts';
import { buildSearchResults } from '../../../../src/domain/library/merge-results.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { compareTexts } from '../../../../src/domain/library/text-order.ts';
import { derived } from '../../components/live-record.ts';
import { useHost, useHostState } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { allowedLibrary } from '../show/queue.ts';
import { useBatchedLookup } from './batched-lookup.ts';
import { mediaDetailsRevision } from './library-search.ts';
import { type NewTrackDay, newTrackDay } from './new-tracks.ts';
import { NO_ONLINE_FINDS } from './online-finds.ts';

export interface LatestTrack {
  readonly song: SearchResultRow;
  /** As YYYY-MM-DD. */
  readonly date: string;
}

export interface LatestTracks {
  /** Newest first. */
  readonly tracks: readonly LatestTrack[];
  /** The files of some songs are still being asked for their date. */
  readonly loading: boolean;
}

const NONE: readonly never[] = [];

/** The songs of the library that are new to this host. Their files are only asked while somebody looks at the list. */
export function useLatestTracks(): LatestTracks {
  const { bridge } = useHost();
  const added = useBatchedLookup(
    useHostState(undatedSongs),
    useHostState(mediaDetailsRevision),
    bridge.getLibraryDates,
  );
  const rows = useHostState(libraryRows);
  const dayOf = useHostState(newTrackDay);
  const tracks = useMemo(() => latestOf(rows, dayOf, added.values), [rows, dayOf, added.values]);
  return { tracks, loading: added.loading };
}

/** `files`: what is known of the songs' files, by id. */
export function latestOf(
  rows: readonly SearchResultRow[],
  dayOf: NewTrackDay,
  files: ReadonlyMap<string, { readonly dateAdded?: string }>,
): readonly LatestTrack[] {
  return rows
    .flatMap((song): readonly LatestTrack[] => {
      const date = dayOf(song, files.get(song.id)?.dateAdded);
      return date === null ? NONE : [{ song, date }];
    })
    .sort(newestFirst);
}

function newestFirst(one: LatestTrack, other: LatestTrack): number {
  if (one.date !== other.date) return one.date < other.date ? 1 : -1;
  return compareTexts(one.song.title, other.song.title) || compareTexts(one.song.id, other.song.id);
}

/** Songs that were imported before their date was kept. */
const undatedSongs = derived(
  (state: HostState) => [state.settings.latestTrackDays > 0, allowedLibrary(state), state.fileNames],
  (isAsked, allowed, fileNames): readonly string[] =>
    isAsked
      ? allowed
          .filter(({ id, source, localAddedDate, releaseDate }) => {
            return !source && !localAddedDate && !releaseDate && fileNames[id] !== undefined;
          })
          .map(({ id }) => id)
      : NONE,
);

/** Every song that the library view would list without a search. */
export const libraryRows = derived(
  (state: HostState) => [
    state.settings.latestTrackDays > 0 ? state.show?.versions : undefined,
    state.show?.policy,
    allowedLibrary(state),
    state.fileNames,
    state.missingMedia,
    state.settings.sourceVisibility,
  ],
  (versions, policy, allowed, filenames, missingMedia, sourceVisibility) => {
    if (!versions || !policy) return NONE;
    const results = buildLibraryResults({ versions, policy }, '', filenames, 'import-oldest', 'all', NONE, allowed);
    return buildSearchResults(results, { ...NO_ONLINE_FINDS, sourceVisibility, filenames, missingMedia });
  },
);
