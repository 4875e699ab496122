import { type ReactNode, useState } from 'react';
import styles from './paged-list.module.css';
import { Pager } from './pager.tsx';

export interface PagedListProps<Item> {
  readonly label: string;
  readonly items: readonly Item[];
  readonly pageSize: number;
  /** What the buttons of the pager say after "Previous" and "Next". */
  readonly unit?: string;
  /** Draws one row: an `li` with a key. */
  readonly row: (item: Item) => ReactNode;
}

/** Begins at its first page; to go back there, give it another key. */
export function PagedList<Item>({ label, items, pageSize, unit, row }: PagedListProps<Item>) {
  const [wanted, setPage] = useState(0);
  const pages = Math.max(1, Math.ceil(items.length / pageSize));
  const page = Math.min(wanted, pages - 1);
  return (
    <>
      <ul key={page} aria-label={label} className={styles.list}>
        {items.slice(page * pageSize, (page + 1) * pageSize).map(row)}
      </ul>
      {pages > 1 && (
        <Pager
          text={`Page ${page + 1} of ${pages}`}
          {...(unit && { unit })}
          onPrevious={page > 0 ? () => setPage(page - 1) : null}
          onNext={page < pages - 1 ? () => setPage(page + 1) : null}
        />
      )}
    </>
  );
}
