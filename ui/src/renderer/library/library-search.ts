import { hostTagOptions } from '../../../../src/domain/library/host-tags.ts';
import { buildLibraryResults } from '../../../../src/domain/library/library-results.ts';
import type { LibraryResult } from '../../../../src/domain/library/result-row.ts';
import type { SourceId } from '../../../../src/domain/settings/vocabularies.ts';
import { derived } from '../../components/live-record.ts';
import type { HostState } from '../shell/host-state.ts';
import { allowedLibrary } from '../show/queue.ts';

const NONE: readonly never[] = [];

export const tagOptions = derived((state: HostState) => [allowedLibrary(state)], hostTagOptions);

/** The tag that songs must have. Empty: none, also when no song has the chosen one any more. */
export const tagInForce = derived(
  (state: HostState) => [tagOptions(state), state.tagFilter],
  (options, chosen) => (options.some(({ key }) => key === chosen) ? chosen : ''),
);

/** Empty: every source. */
export const sourceFilters = ({ browse, settings }: HostState): readonly SourceId[] =>
  browse ? browse.sources : settings.librarySourceFilters;

export const librarySort = ({ sortOverride, settings }: HostState): string =>
  sortOverride ?? settings.libraryDefaultSort;

/** Something is looked for. The other filters only narrow what is found. */
export const isSearching = (state: HostState): boolean =>
  Boolean(state.browse?.facet) ||
  tagInForce(state) !== '' ||
  state.searchText.trim() !== '' ||
  sourceFilters(state).length > 0 ||
  state.libraryFilter === 'duets';

/** Whatever was read of the songs' files holds as long as this text stays the same. */
export const mediaDetailsRevision = derived(
  ({ mediaRevision, settings }: HostState) => [mediaRevision, settings.metadataFormat, settings.metadataTemplates],
  (...parts) => JSON.stringify(parts),
);

/** The songs of the library and its community catalog that match the words. */
export const libraryResults = derived(
  (state: HostState) => [
    state.show?.versions,
    state.show?.policy,
    allowedLibrary(state),
    isSearching(state) ? null : state.revealedVersionId,
    state.browse?.facet ? '' : state.searchText,
    state.fileNames,
    ['date-desc', 'import-newest'].includes(librarySort(state)) ? 'import-newest' : 'import-oldest',
    // Whether a song is a duet may be known only online.
    state.libraryFilter === 'duets' ? 'all' : state.libraryFilter,
    tagInForce(state) === '' ? state.onlineFinds.communityTracks : NONE,
  ],
  (versions, policy, allowed, revealedId, query, fileNames, sort, filter, tracks): readonly LibraryResult[] => {
    if (!versions || !policy) return NONE;
    if (revealedId !== null) return allowed.filter(({ id }) => id === revealedId);
    return buildLibraryResults({ versions, policy }, query, fileNames, sort, filter, tracks, allowed);
  },
);
