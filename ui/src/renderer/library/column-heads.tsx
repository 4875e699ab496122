/*
 * Draws a group of sort buttons, one per column, followed by the column chooser. The sort, the
 * saved columns and the saving flag come from the host state, so a click only writes a new
 * sortOverride or hands a list to saveColumns, and the headings redraw when that state changes. A
 * right click or a menu key within the group opens the same chooser through its ref.
 */
import { type SyntheticEvent, useRef } from 'react';
import { nextLibrarySort } from '../../../../src/domain/library/result-sort.ts';
import { classNames } from '../../components/class-names.ts';
import { Tooltip } from '../../components/tooltip.tsx';
import { useHost, useHostState } from '../host/host.ts';
import { saveColumns } from './browse-library.ts';
import { ColumnChooser } from './column-chooser.tsx';
import styles from './column-heads.module.css';
import { columnOptions, librarySort } from './library-search.ts';
import type { OptionsPopoverHandle } from './options-popover.tsx';

/** What each column holds; a click sorts by it, and the last one chooses the columns. */
export function ColumnHeads({ columns }: { readonly columns: readonly string[] }) {
  const host = useHost();
  const options = useHostState(columnOptions);
  const chosen = useHostState((state) => state.settings.libraryResultFields);
  // Locks the chooser while set: its changes are built from the saved list, which may be about to
  // be replaced.
  const saving = useHostState((state) => state.columnsSaving);
  const chooser = useRef<OptionsPopoverHandle>(null);
  const chooseColumns = (event: SyntheticEvent) => {
    // Without this the browser's own context menu could open as well.
    event.preventDefault();
    chooser.current?.open();
  };
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would not lie in the columns.
    <div
      role="group"
      aria-label="Sort or choose result columns"
      className={styles.heads}
      onContextMenu={chooseColumns}
      onKeyDown={(event) => {
        if (event.key === 'ContextMenu' || (event.key === 'F10' && event.shiftKey)) chooseColumns(event);
      }}
    >
      {columns.map((column) => (
        <ColumnHead key={column} column={column} label={options.find(({ id }) => id === column)?.label ?? column} />
      ))}
      <span className={styles.chooser}>
        <ColumnChooser
          ref={chooser}
          chosen={chosen}
          options={options}
          disabled={saving}
          onChange={(next) => saveColumns(host, next)}
        />
      </span>
    </div>
  );
}

function ColumnHead({ column, label }: { readonly column: string; readonly label: string }) {
  const { state } = useHost();
  const sort = useHostState(librarySort);
  // The sort is one string of column id and direction: for the column artist, artist-desc gives
  // descending, while title-asc leaves artist unsorted.
  const order = sort === `${column}-asc` ? 'ascending' : sort === `${column}-desc` ? 'descending' : 'unsorted';
  // Tells what the next click does, not how things stand; the wording has to agree with the order
  // in which nextLibrarySort steps.
  const next = {
    ascending: `Sort by ${label} in descending order.`,
    descending: `Clear ${label} sorting and return to import order.`,
    unsorted: `Sort by ${label} in ascending order.`,
  };
  return (
    <Tooltip text={next[order]}>
      <button
        type="button"
        aria-label={`${label}, ${order}`}
        data-column={column}
        className={classNames(styles.head, order !== 'unsorted' && styles.sorted)}
        onClick={() => state.change({ sortOverride: nextLibrarySort(sort, column) })}
      >
        {label}
        <span aria-hidden="true">{{ ascending: '↑', descending: '↓', unsorted: '↕' }[order]}</span>
      </button>
    </Tooltip>
  );
}
