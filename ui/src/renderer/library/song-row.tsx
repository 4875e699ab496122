import { type CSSProperties, memo } from 'react';
import type { LibraryMediaDetails } from '../../../../src/domain/library/media-details.ts';
import { catalogNumberOf } from '../../../../src/domain/library/result-brand.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { classNames } from '../../components/class-names.ts';
import { Badge } from '../../components/signs.tsx';
import { columnValue, formatResultCell } from './result-columns.ts';
import styles from './song-row.module.css';
import { SOURCE_COLORS } from './sources.ts';

export const SONG_ROW_HEIGHT = 40;

export interface SongRowProps {
  readonly row: SearchResultRow;
  readonly columns: readonly string[];
  readonly fileName: string;
  /** Null: not read yet. */
  readonly details: LibraryMediaDetails | null;
  /** Its file is not where it was. */
  readonly missing: boolean;
  readonly index: number;
  readonly count: number;
  readonly top: number;
  readonly selected: boolean;
  /** The one that Tab leads to. */
  readonly current: boolean;
}

export const SongRow = memo(function SongRow(props: SongRowProps) {
  const { row, columns, fileName, details, missing, index, count, top, selected, current } = props;
  return (
    <div
      role="option"
      data-row={index}
      tabIndex={current ? 0 : -1}
      aria-selected={selected}
      aria-posinset={index + 1}
      aria-setsize={count}
      className={classNames(styles.song, missing && styles.missing)}
      style={{ top, '--source': SOURCE_COLORS[row.resultProvider] } as CSSProperties}
    >
      {columns.map((column) => {
        if (column === 'title') return <Title key={column} row={row} missing={missing} />;
        const text = formatResultCell(column, columnValue(column, row, fileName, details));
        return (
          <span key={column} className={styles.cell} data-column={column} dir="auto" title={text || undefined}>
            {text}
          </span>
        );
      })}
    </div>
  );
});

function Title({ row, missing }: { readonly row: SearchResultRow; readonly missing: boolean }) {
  const { title, isDuet, source } = row;
  const number = source?.provider === 'karafun' ? catalogNumberOf(row, null) : '';
  return (
    <span className={styles.title}>
      <span dir="auto" title={number === '' ? title : `${title} · ${number}`}>
        {title}
      </span>
      {isDuet && <Badge>Duet</Badge>}
      {missing && <Badge tone="bad">File missing</Badge>}
    </span>
  );
}
