/*
 * Sets what the library view looks for: typed words, a facet, a single song or a choice of
 * sources. A new search replaces the former one in the shared state by spreading `NOTHING_BROWSED`
 * and then its own fields, and opens the library. Source filters and columns go through the
 * settings instead, with a flag in the state for as long as the saving takes.
 */
import { type BrowseFacet, browseFacetFor } from '../../../../src/domain/library/browse-facet.ts';
import type { LibraryMediaDetails } from '../../../../src/domain/library/media-details.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import type { SourceId } from '../../../../src/domain/settings/vocabularies.ts';
import { failureText } from '../host/action-runner.ts';
import type { Host } from '../host/host.ts';
import { readInBatches } from './batched-lookup.ts';
import { wordsSearched } from './library-search.ts';

/**
 * Spread first, so that the fields after it win. Emptying `brandWantedOf` also makes a brand
 * lookup that is still running give up, since `browseBrandOf` compares it after its wait.
 */
const NOTHING_BROWSED = { typedText: null, browse: null, brandWantedOf: '', revealedVersionId: '' } as const;

export function searchFor({ state, openView }: Host, searchText: string): void {
  state.change({ ...NOTHING_BROWSED, searchText });
  openView('library');
}

/** From the search field on to the first song. */
export function goToResults(host: Host): void {
  const { state, openView } = host;
  const { typedText } = state.current;
  // Null means that no typed text is waiting, and the results stay as they are. An empty text is
  // still searched for.
  if (typedText !== null) searchFor(host, typedText);
  state.change({ resultsFocusWanted: true });
  openView('library');
}

/** Everything by one artist or of one brand, in place of whatever was looked for. */
export function browseFacet({ state, openView }: Host, facet: BrowseFacet): void {
  // An artist is looked for by the words of the label, while a brand keeps the words already
  // searched. They have to be read before the change below clears the search.
  const words = facet.kind === 'artist' ? facet.label : wordsSearched(state.current);
  state.change({
    ...NOTHING_BROWSED,
    browse: { facet, sources: [], words },
    searchText: '',
    libraryFilter: 'all',
    tagFilter: '',
    selectedResultId: '',
  });
  openView('library');
}

/** For a song whose file has to be asked for its brand. */
export async function browseBrandOf(host: Host, row: SearchResultRow): Promise<void> {
  const { bridge, state, notices } = host;
  // The id marks the newest request. Asking for another song's brand or starting a new search
  // changes it, and the late answer is then dropped.
  state.change({ brandWantedOf: row.id });
  const details = new Map<string, Partial<LibraryMediaDetails>>();
  // Its signal is never aborted, so a busy reader is asked again until it answers or fails.
  await readInBatches([row.id], bridge.getLibraryMetadata, details, new AbortController().signal);
  if (state.current.brandWantedOf !== row.id) return;
  state.change({ brandWantedOf: '' });
  // After a failed read the map has no entry. A song without details has an empty record, which
  // still counts as known, so the two cases get different notices.
  const known = details.get(row.id);
  const facet = known && browseFacetFor(row, known);
  if (facet) browseFacet(host, facet);
  else if (known) notices.show('No karaoke brand is known for this recording.', 'info');
  else notices.show('Could not read the recording’s brand.', 'error');
}

/** Shows one song of the library alone, whatever was looked for. */
export function revealVersion({ state, openView }: Host, versionId: string): void {
  state.change({
    ...NOTHING_BROWSED,
    // In place of the sources of the preferences.
    browse: { facet: null, sources: [], words: '' },
    searchText: '',
    libraryFilter: 'all',
    tagFilter: '',
    selectedResultId: versionId,
    revealedVersionId: versionId,
  });
  openView('library');
}

/** A song that was found elsewhere is looked for there. */
export function findInLibrary(host: Host, { id, title, persisted, resultProvider }: SearchResultRow): void {
  // A persisted row can be shown by its id. Any other is searched by its title at its own
  // provider, with its row selected.
  if (persisted) {
    revealVersion(host, id);
    return;
  }
  host.state.change({
    ...NOTHING_BROWSED,
    browse: { facet: null, sources: [resultProvider], words: title },
    searchText: title,
    libraryFilter: 'all',
    tagFilter: '',
    selectedResultId: id,
  });
  host.openView('library');
}

/**
 * Leaves the open view and the selected result alone.
 */
export function resetLibrary(host: Host): void {
  host.state.change({
    ...NOTHING_BROWSED,
    searchText: '',
    tagFilter: '',
    libraryFilter: 'all',
    sortOverride: null,
  });
  // With no filters saved there is nothing to write.
  if (host.state.current.settings.librarySourceFilters.length > 0) void saveSourceFilters(host, []);
}

/** While something is browsed, the choice holds only for that. */
export function chooseSources(host: Host, sources: readonly SourceId[]): void {
  // A choice made while browsing goes into `browse` and is gone with the next search; otherwise it
  // is written to the settings.
  const { browse } = host.state.current;
  if (browse) host.state.change({ browse: { ...browse, sources } });
  else void saveSourceFilters(host, sources);
}

/**
 * A failed write ends in a notice, not in a rejection, which is why the callers needn't wait for
 * it.
 */
async function saveSourceFilters({ state, settings, notices }: Host, sources: readonly SourceId[]): Promise<void> {
  state.change({ sourceFiltersSaving: true, revealedVersionId: '' });
  try {
    await settings.write({ librarySourceFilters: sources });
  } catch (error) {
    notices.show(`Could not save source filters: ${failureText(error)}`, 'error');
  } finally {
    // Also after a failure, or the state would go on saying that filters are being saved.
    state.change({ sourceFiltersSaving: false });
  }
}

export async function saveColumns({ state, settings, notices }: Host, columns: readonly string[]): Promise<void> {
  state.change({ columnsSaving: true });
  try {
    await settings.write({ libraryResultFields: columns });
  } catch (error) {
    notices.show(`Could not save search columns: ${failureText(error)}`, 'error');
  } finally {
    state.change({ columnsSaving: false });
  }
}
