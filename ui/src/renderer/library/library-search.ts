import { hostTagOptions } from '../../../../src/domain/library/host-tags.ts';
import { buildLibraryResults } from '../../../../src/domain/library/library-results.ts';
import type { CatalogVideo } from '../../../../src/domain/library/online-songs.ts';
import { libraryResultFieldOptions } from '../../../../src/domain/library/result-fields.ts';
import type { LibraryResult } from '../../../../src/domain/library/result-row.ts';
import { SOURCE_IDS, type SourceId } from '../../../../src/domain/settings/vocabularies.ts';
import { sourceForVersion } from '../../../../src/domain/songs/version-source.ts';
import type { ProviderCatalogId } from '../../../../src/shared/provider-catalogs.ts';
import { derived } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';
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

/** What services are asked for. */
export const wordsSearched = ({ browse, searchText }: HostState): string => browse?.words ?? searchText;

/** Another one whenever the host looks for something else or in another order. */
export const searchedFor = derived(
  (state: HostState) => [
    state.searchText,
    librarySort(state),
    state.libraryFilter,
    sourceFilters(state),
    state.browse?.facet,
    tagInForce(state),
  ],
  (...parts) => parts,
);

/** There is something that the reset button would undo. */
export const canReset = (state: HostState): boolean =>
  isSearching(state) ||
  state.revealedVersionId !== '' ||
  state.libraryFilter !== 'all' ||
  librarySort(state) !== state.settings.libraryDefaultSort;

const sourcesOfLibrary = derived(
  (state: HostState) => [allowedLibrary(state)],
  (versions): ReadonlySet<SourceId> => new Set(versions.map(sourceForVersion)),
);

/** Their songs are listed only while the account is connected, and then they are searched too. */
const ACCOUNT_SOURCES: readonly SourceId[] = ['karafun', 'partytyme'];

const isServiceSearched = ({ settings }: HostState): boolean =>
  settings.providerCatalogEnabled && settings.showUnavailableSources;

export const isKaraFunConnected = ({ karaFun }: HostState): boolean => karaFun.state === 'connected';

export const isPartyTymeConnected = ({ partyTyme }: HostState): boolean => partyTyme.state === 'connected';

/** The accounts whose songs are missing from the results until the host signs in again. */
export const isKaraFunExpired = ({ karaFun, settings }: HostState): boolean =>
  karaFun.state === 'expired' && settings.sourceVisibility.karafun;

export const isPartyTymeExpired = ({ partyTyme, settings }: HostState): boolean =>
  partyTyme.state === 'expired' && settings.sourceVisibility.partytyme;

/** Those outside the library that a search asks. */
const searchedSources = derived(
  (state: HostState) => [
    state.searchableSources,
    state.providerCatalogs,
    isServiceSearched(state),
    state.settings.youtubeSearchEnabled,
    isKaraFunConnected(state),
    isPartyTymeConnected(state),
  ],
  (searchable, catalogs, isServiceAsked, isYouTubeOn, hasKaraFun, hasPartyTyme): readonly SourceId[] => {
    const hasCatalog = (id: ProviderCatalogId) => isServiceAsked && catalogs.includes(id);
    const isSearched: Readonly<Record<SourceId, boolean>> = {
      local: false,
      karaokenerds: true,
      youtube: isYouTubeOn,
      karafun: hasKaraFun,
      partytyme: hasPartyTyme || hasCatalog('partytyme'),
      sunfly: hasCatalog('sunfly'),
      stingray: hasCatalog('stingray'),
    };
    return searchable.filter((id) => isSearched[id]);
  },
);

/** Their catalogs tell where else a song can be had. */
const SERVICES: readonly SourceId[] = ['partytyme', 'sunfly', 'stingray'];

/** One of these sources is asked for what the host looks for. A tag is something that only his own songs have. */
const isAsked = (state: HostState, ids: readonly SourceId[]): boolean => {
  const { sourceVisibility } = state.settings;
  const filters = sourceFilters(state);
  return (
    tagInForce(state) === '' &&
    searchedSources(state).some(
      (id) => ids.includes(id) && sourceVisibility[id] && (filters.length === 0 || filters.includes(id)),
    )
  );
};

export const isCatalogAsked = (state: HostState): boolean => isAsked(state, ['karaokenerds']);

/** They know nothing of ratings and duets. */
export const areServicesAsked = (state: HostState): boolean =>
  state.libraryFilter === 'all' && isServiceSearched(state) && isAsked(state, SERVICES);

/** The show may have songs that nobody has approved or rated. */
const allowsUnrated = ({ show }: HostState): boolean =>
  show?.policy.ageRestricted === false && show.policy.includeVersionIds === null;

const isUnratedAsked = (state: HostState, id: SourceId): boolean =>
  state.libraryFilter === 'all' && allowsUnrated(state) && isAsked(state, [id]);

export const isYouTubeAsked = (state: HostState): boolean => isUnratedAsked(state, 'youtube');

export const isPartyTymeAsked = (state: HostState): boolean =>
  isPartyTymeConnected(state) && isUnratedAsked(state, 'partytyme');

/** The host looks for a song, and the rules of the show keep those of Party Tyme from him. */
export const isPartyTymeLimited = (state: HostState): boolean =>
  isPartyTymeConnected(state) &&
  wordsSearched(state) !== '' &&
  state.show !== null &&
  !allowsUnrated(state) &&
  isAsked(state, ['partytyme']);

/** It knows of its songs whether they are for everybody, and which are duets. */
export const isKaraFunAsked = (state: HostState): boolean =>
  isKaraFunConnected(state) &&
  ['all', 'duets'].includes(state.libraryFilter) &&
  state.show?.policy.includeVersionIds === null &&
  isAsked(state, ['karafun']);

/** The sources that the host shows and that songs can come from now. */
const openSources = derived(
  (state: HostState) => [state.settings.sourceVisibility, sourcesOfLibrary(state), searchedSources(state)],
  (visible, ofLibrary, searched): readonly SourceId[] => {
    const hasSongs = (id: SourceId) => id === 'local' || (ofLibrary.has(id) && !ACCOUNT_SOURCES.includes(id));
    return SOURCE_IDS.filter((id) => visible[id] && (hasSongs(id) || searched.includes(id)));
  },
);

/** What is ticked stays among them while its account is away: it still narrows each search, and the host can untick it. */
export const sourceChoices = derived(
  (state: HostState) => [openSources(state), sourceFilters(state)],
  (open, ticked): readonly SourceId[] => SOURCE_IDS.filter((id) => open.includes(id) || ticked.includes(id)),
);

/** The columns to choose from. */
export const columnOptions = derived(
  (state: HostState) => [allowedLibrary(state), state.settings.libraryResultFields],
  libraryResultFieldOptions,
);

/** Whatever was read of the songs' files holds as long as this text stays the same. */
export const mediaDetailsRevision = derived(
  ({ mediaRevision, settings }: HostState) => [mediaRevision, settings.metadataFormat, settings.metadataTemplates],
  (...parts) => JSON.stringify(parts),
);

/** The songs of the library and of the community catalog that match. */
export const libraryResults = derived(
  ({ state, tracks }: { readonly state: HostState; readonly tracks: readonly CatalogVideo[] }) => [
    state.show?.versions,
    state.show?.policy,
    allowedLibrary(state),
    isSearching(state) ? null : state.revealedVersionId,
    state.browse?.facet ? '' : state.searchText,
    state.fileNames,
    ['date-desc', 'import-newest'].includes(librarySort(state)) ? 'import-newest' : 'import-oldest',
    // Whether a song is a duet may be known only online.
    state.libraryFilter === 'duets' ? 'all' : state.libraryFilter,
    tracks,
  ],
  (versions, policy, allowed, revealedId, query, fileNames, sort, filter, tracks): readonly LibraryResult[] => {
    if (!versions || !policy) return NONE;
    if (revealedId !== null) return allowed.filter(({ id }) => id === revealedId);
    return buildLibraryResults({ versions, policy }, query, fileNames, sort, filter, tracks, allowed);
  },
);
