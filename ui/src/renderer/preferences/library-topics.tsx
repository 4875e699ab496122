/*
 * Supplies three library topics of Preferences: how long tracks stay new, which sources are
 * searched, and how results are sorted and shown. What the host knows, such as columns, sources
 * and catalogs, is read from its state, while the choices are read from the draft. The handlers
 * here only hand patches to `change`; none of them asks the host to save.
 */
import { MAX_LATEST_TRACK_DAYS } from '../../../../src/domain/library/latest-tracks.ts';
import { isLibraryResultSort } from '../../../../src/domain/library/result-sort.ts';
import { applySourceVisibility, effectiveSourceVisibility } from '../../../../src/domain/settings/source-visibility.ts';
import { useHostState } from '../host/host.ts';
import { columnOptions } from '../library/library-search.ts';
import { NumberPreference } from './draft-rows.tsx';
import { LibrarySortOptions } from './library-sort-options.tsx';
import { usePreferences } from './preferences-context.ts';
import { CheckRow, SelectRow } from './rows.tsx';
import { SourceToggles } from './source-toggles.tsx';

export function LatestTracksTopic() {
  return (
    <NumberPreference
      of="latestTrackDays"
      label="Days a track stays new"
      help={[
        'Latest Tracks help',
        'Counted from the track’s release date, or from the best date that its source gives. Tracks that were played or added to a playlist stop being new. 0 turns off the New badge and the Latest Tracks items.',
      ]}
      min={0}
      max={MAX_LATEST_TRACK_DAYS}
      empty={null}
    />
  );
}

export function SearchSourcesTopic() {
  const { draft, change } = usePreferences();
  const sources = useHostState(({ searchableSources }) => searchableSources);
  // The toggles show the visibility worked out from the draft. A click replaces one source in that
  // whole map before `applySourceVisibility` makes the patch, so the other sources go in just as
  // they are shown.
  const visibility = effectiveSourceVisibility(draft);
  return (
    <SourceToggles
      sources={sources}
      visibility={visibility}
      disabled={false}
      onChange={(source, shown) => change(applySourceVisibility(draft, { ...visibility, [source]: shown }))}
    />
  );
}

export function SearchResultsTopic() {
  const { draft, change } = usePreferences();
  const columns = useHostState(columnOptions);
  // Of some services only the catalog can be searched.
  const hasCatalogs = useHostState(({ providerCatalogs }) => providerCatalogs.length > 0);
  // A select yields a plain string, so `isLibraryResultSort` must accept it before it enters the
  // draft; a refused value changes nothing. Ticking the checkbox also turns on
  // `providerCatalogEnabled`, but clearing it leaves that alone: starting with both off, a tick
  // and an untick end with the catalog on and unavailable sources off.
  return (
    <>
      <SelectRow
        label="Default song sort"
        help={[
          'Default song sort help',
          'Used when you launch Melvane or reset the library. Date Added ↓ puts the newest dated results first.',
        ]}
        value={draft.libraryDefaultSort}
        onChange={({ target: { value } }) => isLibraryResultSort(value) && change({ libraryDefaultSort: value })}
      >
        <LibrarySortOptions columns={columns} value={draft.libraryDefaultSort} />
      </SelectRow>
      {hasCatalogs && (
        <CheckRow
          label="Show results from unavailable sources"
          help={[
            'Unavailable sources help',
            'Melvane shows free sources and the services that are connected for playback. This also shows catalog entries that you may have to obtain or play elsewhere.',
          ]}
          checked={draft.showUnavailableSources}
          onChange={({ target: { checked } }) =>
            change({
              showUnavailableSources: checked,
              providerCatalogEnabled: draft.providerCatalogEnabled || checked,
            })
          }
        />
      )}
    </>
  );
}
