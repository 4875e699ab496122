/*
 * Puts together the rows of the result list from the library and the online finds. Host state is
 * first condensed by derived selectors into results and merge options; the hook then adds the
 * browse facet, merges, and passes the rows through keepSeats. For a brand facet the local songs'
 * files are asked as well, and rows are built again as those answers come in.
 */
import { useMemo } from 'react';
import { matchesBrowseFacet } from '../../../../src/domain/library/browse-facet.ts';
import { versionHasTag } from '../../../../src/domain/library/host-tags.ts';
import { buildSearchResults, type MergeOptions } from '../../../../src/domain/library/merge-results.ts';
import { resultIdentity, type SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { compileSongBlacklist } from '../../../../src/domain/songs/blacklist-matcher.ts';
import { derived } from '../../components/live-record.ts';
import { useHost, useHostState } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';
import { allowedLibrary } from '../show/queue.ts';
import { useBatchedLookup } from './batched-lookup.ts';
import { keepSeats, type Seats } from './keep-seats.ts';
import { libraryResults, mediaDetailsRevision, searchedFor, sourceFilters, tagInForce } from './library-search.ts';
import type { OnlineFinds } from './online-finds.ts';

/**
 * One shared array, so that an empty answer has the same identity each time and doesn't set off
 * dependent work.
 */
const NONE: readonly never[] = [];

export interface FoundSongs {
  readonly rows: readonly SearchResultRow[];
  /** The songs' files are still being asked for their brand. */
  readonly loading: boolean;
}

/** Every song that is found, in the library and online, not sorted by a column yet. */
export function useFoundSongs(finds: OnlineFinds): FoundSongs {
  const { bridge } = useHost();
  const results = useHostState((state) => libraryResults({ state, tracks: finds.communityTracks }));
  const options = useHostState((state) => mergeOptions({ state, finds }));
  const facet = useHostState(({ browse }) => browse?.facet ?? null);
  // The list of ids is empty unless a brand is browsed with local songs visible, so other searches
  // ask no files here.
  const brands = useBatchedLookup(
    useHostState(songsWithUnsureBrand),
    useHostState(mediaDetailsRevision),
    bridge.getLibraryMetadata,
  );
  // A change in what is searched for starts a new, empty seat map. While it stays the same,
  // rebuilt rows go through keepSeats with the same map.
  const askedFor = useHostState(searchedFor);
  // biome-ignore lint/correctness/useExhaustiveDependencies: they count for what is looked for now.
  const seats = useMemo((): Seats => new Map(), [askedFor]);
  const rows = useMemo(() => {
    // The facet comes on top of the filters in `options`. A row whose file has no answer yet is
    // matched with null details and judged again when `brands.values` changes.
    const matches = (row: SearchResultRow) =>
      options.matches(row) && (!facet || matchesBrowseFacet(facet, row, brands.values.get(row.id) ?? null));
    // `matches` has to stand after the spread, or the one from `options` would win and the facet
    // would be ignored.
    return keepSeats(buildSearchResults(results, { ...options, matches }), seats);
  }, [results, options, facet, brands.values, seats]);
  return { rows, loading: brands.loading };
}

/** While a brand is looked through. */
const songsWithUnsureBrand = derived(
  (state: HostState) => [
    state.browse?.facet?.kind === 'brand' && state.settings.sourceVisibility.local,
    allowedLibrary(state),
    state.fileNames,
  ],
  (browsing, allowed, fileNames): readonly string[] =>
    browsing ? allowed.filter(({ id, source }) => !source && fileNames[id]).map(({ id }) => id) : NONE,
);

/**
 * Library versions that have a source, by their result identity. Of two with the same identity the
 * later one stays in the map.
 */
const savedRecordings = derived(
  (state: HostState) => [allowedLibrary(state)],
  (versions) => new Map(versions.filter(({ source }) => source).map((version) => [resultIdentity(version), version])),
);

/**
 * The first function lists the inputs, the second takes them by position: a new input must go into
 * the same place in both.
 */
const mergeOptions = derived(
  ({ state, finds }: { readonly state: HostState; readonly finds: OnlineFinds }) => [
    finds,
    state.libraryFilter,
    tagInForce(state),
    sourceFilters(state),
    state.settings.sourceVisibility,
    state.settings.songBlacklist,
    state.settings.artistBlacklist,
    state.fileNames,
    state.missingMedia,
    savedRecordings(state),
  ],
  (finds, filter, tag, sources, sourceVisibility, songBlacklist, artistBlacklist, filenames, missingMedia, saved) => {
    // Compiled once per change of the options and not per row, as `matches` runs over the rows.
    const blacklist = compileSongBlacklist({ songBlacklist, artistBlacklist });
    // Most searches outside know nothing of ratings and duets.
    const unfiltered = filter === 'all';
    // With the filter on duets, the KaraFun finds stay while Party Tyme and the catalogs become
    // null; with another filter than these two, all three are null.
    return {
      ...finds,
      karaFun: unfiltered || filter === 'duets' ? finds.karaFun : null,
      partyTyme: unfiltered ? finds.partyTyme : null,
      catalogs: unfiltered ? finds.catalogs : null,
      sourceFilters: sources,
      sourceVisibility,
      filenames,
      missingMedia,
      savedRecordings: saved,
      // Persisted rows pass even when the blacklist would block them. For duets an unknown
      // `isDuet` counts as no, and an empty tag lets every row through.
      matches: (row: SearchResultRow) =>
        (row.persisted || !blacklist.isBlocked(row)) &&
        (filter !== 'duets' || row.isDuet === true) &&
        (tag === '' || versionHasTag(row, tag)),
    } satisfies MergeOptions;
  },
);
