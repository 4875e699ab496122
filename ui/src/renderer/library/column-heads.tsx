import { LIBRARY_RESULT_FIELDS } from '../../../../src/domain/library/result-fields.ts';
import { nextLibrarySort } from '../../../../src/domain/library/result-sort.ts';
import { classNames } from '../../components/class-names.ts';
import { Tooltip } from '../../components/tooltip.tsx';
import { useHost, useHostState } from '../host.ts';
import styles from './column-heads.module.css';
import { librarySort } from './library-search.ts';

/** What each column holds; a click sorts by it. */
export function ColumnHeads({ columns }: { readonly columns: readonly string[] }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset would not lie in the columns.
    <div role="group" aria-label="Sort or choose result columns" className={styles.heads}>
      {columns.map((column) => (
        <ColumnHead key={column} column={column} />
      ))}
    </div>
  );
}

function ColumnHead({ column }: { readonly column: string }) {
  const { state } = useHost();
  const sort = useHostState(librarySort);
  const label = LIBRARY_RESULT_FIELDS.find(({ id }) => id === column)?.label ?? column;
  const order = sort === `${column}-asc` ? 'ascending' : sort === `${column}-desc` ? 'descending' : 'unsorted';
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
