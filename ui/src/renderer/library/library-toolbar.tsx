/*
 * Draws the row of controls above the song list: sort, filter, sources, tag, reset and the file
 * buttons. The controls read shared host state through selectors, and a choice goes back as a
 * state change, a call into the library functions or the opening of a dialog, so next to nothing
 * is kept here. The values shown come from that state, not from the controls themselves. While a
 * choice of sources is being saved, the source filter and the reset button are both held back.
 */
import type { LibraryFilter } from '../../../../src/domain/library/library-view.ts';
import { isLibraryResultSort } from '../../../../src/domain/library/result-sort.ts';
import { IconButton } from '../../components/button.tsx';
import { Pick } from '../../components/field.tsx';
import { keepFocus } from '../../components/keep-focus.ts';
import { Tooltip } from '../../components/tooltip.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';
import { LibrarySortOptions } from '../preferences/library-sort-options.tsx';
import { chooseSources, resetLibrary } from './browse-library.ts';
import { importSongs } from './library-files.ts';
import {
  canReset,
  columnOptions,
  librarySort,
  sourceChoices,
  sourceFilters,
  tagInForce,
  tagOptions,
} from './library-search.ts';
import { isImporting } from './library-state.ts';
import styles from './library-toolbar.module.css';
import { SourceFilter } from './source-filter.tsx';

/**
 * The type demands a label for each LibraryFilter, so a new filter won't compile until it is named
 * here. The order of the entries is the order of the options, and the keys double as the list of
 * valid values for isFilter.
 */
const FILTERS: Readonly<Record<LibraryFilter, string>> = {
  all: 'All songs',
  duets: 'Duets',
  review: 'Needs metadata review',
  'missing-artist': 'Missing artist',
  clean: 'Clean',
  explicit: 'Explicit',
  unrated: 'Unrated',
  uncertain: 'Uncertain rating',
};

export function LibraryToolbar() {
  const host = useHost();
  // The button is drawn only while canReset holds, so pressing it can make it vanish together with
  // its focus. The span around it stays in the line either way.
  const isResettable = useHostState(canReset);
  const saving = useHostState((state) => state.sourceFiltersSaving);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset names what is entered; these only change the list.
    <div ref={keepFocus} role="group" aria-label="Song Library controls" className={styles.toolbar}>
      <div className={styles.line}>
        <SortPick />
        <FilterPick />
        <SourceFilter
          choices={useHostState(sourceChoices)}
          selected={useHostState(sourceFilters)}
          busy={saving}
          onChange={(sources) => chooseSources(host, sources)}
        />
        <TagPick />
        <span className={styles.reset}>
          {isResettable && (
            <IconButton
              icon="close"
              label="Reset search, filters and sort"
              tip="Reset all search terms and filters."
              disabled={saving}
              onClick={() => resetLibrary(host)}
            />
          )}
        </span>
        <FileButtons />
      </div>
    </div>
  );
}

/**
 * The value shown comes from librarySort, but a choice is written to sortOverride; the selector
 * decides what is in force. A select hands over a plain string, so isLibraryResultSort must accept
 * it first, and anything else leaves the state as it was.
 */
function SortPick() {
  const { state } = useHost();
  const sort = useHostState(librarySort);
  const columns = useHostState(columnOptions);
  return (
    <Tooltip text="Change the current order. Set the starting order in Preferences.">
      <Pick
        label="Sort"
        aria-label="Sort songs"
        value={sort}
        onChange={({ target: { value } }) => isLibraryResultSort(value) && state.change({ sortOverride: value })}
      >
        <LibrarySortOptions columns={columns} value={sort} />
      </Pick>
    </Tooltip>
  );
}

/**
 * hasOwn looks at the table's own keys only: 'duets' passes, while 'toString', which each object
 * inherits, does not. The in operator would let it through, and it would then be stored as a
 * filter.
 */
const isFilter = (value: string): value is LibraryFilter => Object.hasOwn(FILTERS, value);

function FilterPick() {
  const { state } = useHost();
  const filter = useHostState((current) => current.libraryFilter);
  return (
    <Tooltip text="Narrow results by duet status, metadata review status or content rating.">
      <Pick
        label="Filter"
        aria-label="Filter songs"
        value={filter}
        onChange={({ target: { value } }) => isFilter(value) && state.change({ libraryFilter: value })}
      >
        {Object.entries(FILTERS).map(([id, label]) => (
          <option key={id} value={id}>
            {label}
          </option>
        ))}
      </Pick>
    </Tooltip>
  );
}

/**
 * The hooks run before the early return because React needs the same hooks in the same order on
 * each drawing, whether there are tags or not. The select shows tagInForce and not the stored
 * tagFilter, so the two may differ.
 */
function TagPick() {
  const { state } = useHost();
  const tags = useHostState(tagOptions);
  const tag = useHostState(tagInForce);
  if (tags.length === 0) return null;
  return (
    <Tooltip text="Filter Filesystem songs by a host tag. Online search pauses while a tag is selected.">
      <Pick
        label="Tag"
        aria-label="Tag"
        value={tag}
        onChange={(event) => state.change({ tagFilter: event.target.value })}
      >
        <option value="">All tags</option>
        {tags.map(({ key, label }) => (
          <option key={key} value={key}>
            {label}
          </option>
        ))}
      </Pick>
    </Tooltip>
  );
}

/**
 * Each button has its own reasons to be disabled. A running file operation stops the first two but
 * not the import; an open import picker stops the last two but not the review of missing files.
 * With only fileOperationRunning set, for example, Import Songs can still be pressed.
 */
function FileButtons() {
  const host = useHost();
  const busy = useHostState(isBusy);
  const operating = useHostState((state) => state.fileOperationRunning);
  const picking = useHostState((state) => state.importPickerOpen);
  const importing = useHostState(isImporting);
  // Both conditions must hold: with three files missing but local songs hidden, the warning isn't
  // drawn. The selector gives a plain boolean, so a count that goes from 3 to 2 doesn't change its
  // result.
  const hasMissing = useHostState(
    ({ settings, missingMedia }) => settings.sourceVisibility.local && missingMedia.size > 0,
  );
  return (
    <span className={styles.files}>
      {hasMissing && (
        <IconButton
          icon="warning"
          label="Review Missing Files"
          tip="Review missing files and relink songs."
          className={styles.alert}
          disabled={busy || operating}
          onClick={() => host.openDialog('missingFiles', {})}
        />
      )}
      <IconButton
        icon="manage-files"
        label="Manage library files and folders"
        tip="Manage files and folders in your library."
        disabled={busy || operating || picking}
        onClick={() => host.openDialog('libraryFiles', {})}
      />
      <IconButton
        icon="import"
        label="Import Songs"
        disabled={busy || importing || picking}
        onClick={() => importSongs(host, 'choose')}
      />
    </span>
  );
}
