/*
 * Builds the list of latest tracks from the library, the pages of the Karaoke Nerds catalog and
 * what earlier searches have found. `useLatestTracks` asks for file dates and catalog pages, hands
 * the catalog videos to `latestRows`, and lets `latestOf` date, narrow and sort the rows.
 * Selectors made with `derived` list their inputs first and compute from just these, so whatever
 * the second function needs has to be in the first. With `latestTrackDays` at 0, no file dates are
 * wanted, the catalog search is disabled and `latestRows` is empty.
 */
import { useCallback, useMemo } from 'react';
import { buildLibraryResults } from '../../../../src/domain/library/library-results.ts';
import { buildSearchResults } from '../../../../src/domain/library/merge-results.ts';
import { type CatalogVideo, isCatalogVideo } from '../../../../src/domain/library/online-songs.ts';
import { resultIdentity, type SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { compareTexts } from '../../../../src/domain/library/text-order.ts';
import { allowedVersion, blacklistOf } from '../../../../src/domain/show/allowed-versions.ts';
import { derived } from '../../components/live-record.ts';
import { useHost, useHostState } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { allowedLibrary } from '../show/queue.ts';
import { useBatchedLookup } from './batched-lookup.ts';
import { isKaraFunConnected, isPartyTymeConnected, mediaDetailsRevision } from './library-search.ts';
import { type NewTrackDay, newTrackDay } from './new-tracks.ts';
import { useCatalogPages } from './online/catalog-pages.ts';
import { catalogScope } from './online/search-scopes.ts';
import { useSearch } from './online/use-search.ts';
import { recentFinds } from './recent-finds.ts';

export interface LatestTrack {
  readonly song: SearchResultRow;
  /** As YYYY-MM-DD. */
  readonly date: string;
}

export interface LatestTracks {
  /** Newest first. */
  readonly tracks: readonly LatestTrack[];
  /** The catalog is being read, or the files of some songs are being asked for their date. */
  readonly loading: boolean;
  /** Empty: none. */
  readonly problem: string;
  /** Null: the catalog has no more. */
  readonly loadMore: (() => void) | null;
}

/**
 * One shared array for empty results: a fresh `[]` would be another reference each time and count
 * as a change wherever references are compared.
 */
const NONE: readonly never[] = [];

/**
 * What is new to this host: in the library, in the Karaoke Nerds catalog, and among what searches have found. Files and
 * catalog are only asked while somebody looks at the list.
 */
export function useLatestTracks(): LatestTracks {
  const { bridge } = useHost();
  // Dates from the files may come in after the first render. `tracks` depends on `added.values`,
  // so these songs join the list then.
  const added = useBatchedLookup(
    useHostState(undatedSongs),
    useHostState(mediaDetailsRevision),
    bridge.getLibraryDates,
  );
  const { pages, loading, problem } = useLatestPages();
  // `filter` makes a new array at each call. The memo keeps the same one while the page stays the
  // same, as `videos` is an input of `latestRows`.
  const videos = useMemo(() => pages.page?.tracks.filter(isCatalogVideo) ?? NONE, [pages.page]);
  const rows = useHostState((state) => latestRows({ state, videos }));
  const dayOf = useHostState(newTrackDay);
  const tracks = useMemo(() => latestOf(rows, dayOf, added.values), [rows, dayOf, added.values]);
  // `loadMore` is also null while there is no page yet, not only after the last one.
  return {
    tracks,
    loading: loading || added.loading,
    problem,
    loadMore: pages.page?.nextCursor ? pages.loadMore : null,
  };
}

/** The latest tracks of the Karaoke Nerds catalog. */
function useLatestPages() {
  const { getLatestCommunityTracks } = useHost().bridge;
  // The query never changes, so `scope` is what tells one request from another.
  const { phase, answer } = useSearch({
    // There are no words to look for.
    query: 'latest tracks',
    restMs: 0,
    enabled: useHostState(({ settings }) => settings.latestTrackDays > 0 && settings.sourceVisibility.karaokenerds),
    scope: useHostState(latestScope),
    ask: useCallback(() => getLatestCommunityTracks(), [getLatestCommunityTracks]),
  });
  const pages = useCatalogPages(answer, getLatestCommunityTracks);
  // A page that failed to follow is reported ahead of a missing first answer. The latter counts as
  // a problem only once the phase is `complete`, since having no answer is normal while the search
  // waits or runs.
  const problem = pages.hasFailed
    ? 'Could not load the next catalog page. Reopen Latest Tracks and try again.'
    : phase === 'complete' && !answer
      ? 'Could not read recent Karaoke Nerds tracks.'
      : '';
  return { pages, problem, loading: phase === 'waiting' || phase === 'searching' || pages.loading };
}

/**
 * The array of inputs is itself the scope. The number of days belongs to it, so changing that
 * setting gives another scope.
 */
const latestScope = derived(
  (state: HostState) => [catalogScope(state), state.settings.latestTrackDays],
  (...parts) => parts,
);

/** `files`: what is known of the songs' files, by id. */
export function latestOf(
  rows: readonly SearchResultRow[],
  dayOf: NewTrackDay,
  files: ReadonlyMap<string, { readonly dateAdded?: string }>,
): readonly LatestTrack[] {
  // `flatMap` returns a new array, so sorting in place leaves `rows` as they were.
  return rows
    .flatMap((song): readonly LatestTrack[] => {
      // The file's date is only handed over; `dayOf` decides which day counts. Null leaves the
      // song out of the list.
      const date = dayOf(song, files.get(song.id)?.dateAdded);
      return date === null ? NONE : [{ song, date }];
    })
    .sort(newestFirst);
}

function newestFirst(one: LatestTrack, other: LatestTrack): number {
  // Dates as YYYY-MM-DD sort by time when compared as text. Within one month, a day ending in -10
  // against one ending in -09 gives -1 and so comes first.
  if (one.date !== other.date) return one.date < other.date ? 1 : -1;
  // On the same day the title decides, and the id decides between equal titles.
  return compareTexts(one.song.title, other.song.title) || compareTexts(one.song.id, other.song.id);
}

/** Songs that were imported before their date was kept. */
const undatedSongs = derived(
  (state: HostState) => [state.settings.latestTrackDays > 0, allowedLibrary(state), state.fileNames],
  (isAsked, allowed, fileNames): readonly string[] =>
    isAsked
      ? allowed
          .filter(({ id, source, localAddedDate, releaseDate }) => {
            // Only songs without a source and without either date need their file's date, and
            // without a known file name there is no file to ask about.
            return !source && !localAddedDate && !releaseDate && fileNames[id] !== undefined;
          })
          .map(({ id }) => id)
      : NONE,
);

interface LatestInput {
  readonly state: HostState;
  /** Of the Karaoke Nerds catalog. */
  readonly videos: readonly CatalogVideo[];
}

/** Every song that the library view would list without a search, with these videos and what was found before. */
export const latestRows = derived(
  ({ state, videos }: LatestInput) => [
    state.settings.latestTrackDays > 0 ? state.show?.versions : undefined,
    state.show?.policy,
    allowedLibrary(state),
    state.fileNames,
    state.missingMedia,
    state.settings.sourceVisibility,
    state.settings.songBlacklist,
    state.settings.artistBlacklist,
    videos,
    recentFinds(state),
    isKaraFunConnected(state),
    isPartyTymeConnected(state),
  ],
  (...parts): readonly SearchResultRow[] => {
    // The parts come in the order of the array above and are unpacked in two steps. An input added
    // there has to be added at the same position here.
    const [versions, policy, allowed, filenames, missingMedia, sourceVisibility, ...others] = parts;
    const [songBlacklist, artistBlacklist, videos, finds, karaFunConnected, partyTymeConnected] = others;
    // `versions` is undefined when the number of days is 0 as well as when there is no show.
    if (!versions || !policy) return NONE;
    const blacklist = blacklistOf({ songBlacklist, artistBlacklist });
    // The sort order given here doesn't show in the list of latest tracks, because `latestOf`
    // sorts the rows again by date.
    const results = buildLibraryResults({ versions, policy }, '', filenames, 'import-oldest', 'all', videos, allowed);
    const rows = buildSearchResults(results, {
      karaFunConnected,
      partyTymeConnected,
      sourceVisibility,
      filenames,
      missingMedia,
      // The blacklist is applied here only to rows from outside the library; persisted ones pass
      // this test.
      matches: (row) => row.persisted || !blacklist.isBlocked(row),
    });
    if (finds.size === 0) return rows;
    // Takes in all `versions`, not just the rows: a song of the library that was left out of the
    // rows must not come back as a find.
    const listed = new Set([...versions, ...rows].map(resultIdentity));
    const isShown = (row: SearchResultRow) =>
      !listed.has(resultIdentity(row)) &&
      sourceVisibility[row.resultProvider] &&
      allowedVersion({ policy }, row, blacklist);
    return [...rows, ...[...finds.values()].filter(isShown)];
  },
);
