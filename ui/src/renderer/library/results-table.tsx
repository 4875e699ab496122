import { type CSSProperties, type KeyboardEvent, type MouseEvent, useMemo, useRef } from 'react';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { LongList, type LongListHandle } from '../../components/long-list.tsx';
import { EmptyNote } from '../../components/signs.tsx';
import { evenRows } from '../../components/visible-rows.ts';
import { useHost, useHostState } from '../host.ts';
import { ColumnHeads } from './column-heads.tsx';
import { librarySort } from './library-search.ts';
import { columnTracks, columnValue } from './result-columns.ts';
import styles from './results-table.module.css';
import { queueSong } from './song-actions.ts';
import { SONG_ROW_HEIGHT, SongRow } from './song-row.tsx';
import { sortResults } from './sort-results.ts';

export interface ResultsTableProps {
  readonly rows: readonly SearchResultRow[];
  readonly emptyMessage: string;
}

/** The songs that were found, under columns that sort them. */
export function ResultsTable({ rows: found, emptyMessage }: ResultsTableProps) {
  const host = useHost();
  const fileNames = useHostState((state) => state.fileNames);
  const missingMedia = useHostState((state) => state.missingMedia);
  const selectedId = useHostState((state) => state.selectedResultId);
  const columns = useHostState((state) => state.settings.libraryResultFields);
  const sort = useHostState(librarySort);
  const list = useRef<LongListHandle>(null);

  const rows = useMemo(
    () => sortResults(found, sort, (column, row) => columnValue(column, row, fileNames[row.id] ?? '', null)),
    [found, sort, fileNames],
  );
  const places = useMemo(() => evenRows(rows.length, SONG_ROW_HEIGHT), [rows.length]);
  const tracks = useMemo(() => columnTracks(columns), [columns]);
  const selected = useMemo(() => rows.findIndex(({ id }) => id === selectedId), [rows, selectedId]);
  const current = Math.max(0, selected);

  const select = ({ id }: SearchResultRow) => host.state.change({ selectedResultId: id });
  const rowAt = (event: MouseEvent | KeyboardEvent) => {
    const place = event.target instanceof Element && event.target.closest<HTMLElement>('[data-row]')?.dataset.row;
    return place ? (rows[Number(place)] ?? null) : null;
  };
  const isOnButton = ({ target }: MouseEvent) => target instanceof Element && target.closest('button') !== null;

  const click = (event: MouseEvent) => {
    const row = rowAt(event);
    if (row && !isOnButton(event)) select(row);
  };
  const doubleClick = (event: MouseEvent) => {
    const row = rowAt(event);
    if (row && !isOnButton(event)) queueSong(host, row);
  };
  const keyDown = (event: KeyboardEvent) => {
    const row = rowAt(event);
    if (!row || !(event.target instanceof HTMLElement) || !('row' in event.target.dataset)) return;
    if (event.ctrlKey || event.altKey || event.metaKey || event.shiftKey) return;
    const place = Number(event.target.dataset.row);
    const places: Readonly<Record<string, number>> = {
      ArrowDown: place + 1,
      ArrowUp: place - 1,
      Home: 0,
      End: rows.length - 1,
    };
    const next = places[event.key];
    if (event.key === 'Enter') queueSong(host, row);
    else if (next === undefined) return;
    else moveTo(next);
    event.preventDefault();
  };
  const moveTo = (place: number) => {
    const row = rows[Math.max(0, Math.min(place, rows.length - 1))];
    if (row) select(row);
    list.current?.focusRow(place);
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the rows inside are what is worked with.
    <div
      className={styles.results}
      style={{ '--columns': tracks.template, '--columns-width': `${tracks.minimumWidth}px` } as CSSProperties}
      onClick={click}
      onDoubleClick={doubleClick}
      onKeyDown={keyDown}
    >
      <LongList
        ref={list}
        label="Songs"
        places={places}
        head={<ColumnHeads columns={columns} />}
        row={(index, top) => {
          const row = rows[index];
          return (
            row && (
              <SongRow
                key={row.id}
                row={row}
                columns={columns}
                fileName={fileNames[row.id] ?? ''}
                details={null}
                missing={missingMedia.has(row.id)}
                index={index}
                count={rows.length}
                top={top}
                selected={index === selected}
                current={index === current}
              />
            )
          );
        }}
      />
      {rows.length === 0 && <EmptyNote>{emptyMessage}</EmptyNote>}
    </div>
  );
}
