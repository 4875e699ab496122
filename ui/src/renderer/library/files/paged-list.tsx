import { type ReactNode, useState } from 'react';
import styles from './paged-list.module.css';
import { Pager } from './pager.tsx';

export interface PagedListProps<Item> {
  readonly label: string;
  readonly items: readonly Item[];
  readonly pageSize: number;
  /** What was asked for: something else begins at the first page again. */
  readonly query: string;
  /** What the buttons of the pager say after "Previous" and "Next". */
  readonly unit?: string;
  /** Draws one row: an `li` with a key. */
  readonly row: (item: Item) => ReactNode;
}

export function PagedList<Item>({ label, items, pageSize, query, unit, row }: PagedListProps<Item>) {
  const [turnedTo, setTurnedTo] = useState({ query, page: 0 });
  const pages = Math.max(1, Math.ceil(items.length / pageSize));
  const page = Math.min(turnedTo.query === query ? turnedTo.page : 0, pages - 1);
  const turnTo = (next: number) => setTurnedTo({ query, page: next });
  return (
    <>
      <ul key={page} aria-label={label} className={styles.list}>
        {items.slice(page * pageSize, (page + 1) * pageSize).map(row)}
      </ul>
      {pages > 1 && (
        <Pager
          text={`Page ${page + 1} of ${pages}`}
          {...(unit && { unit })}
          onPrevious={page > 0 ? () => turnTo(page - 1) : null}
          onNext={page < pages - 1 ? () => turnTo(page + 1) : null}
        />
      )}
    </>
  );
}
