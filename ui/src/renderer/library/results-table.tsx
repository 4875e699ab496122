/*
 * Shows the found songs as a long list under column heads and turns clicks and keys on its rows
 * into selecting, queueing and a menu. The handlers sit on the frame around the list and find
 * their song by the row index read from the event's target. The selection lives in the host state,
 * the open menu in this component. Details of a song come from two maps, one kept by
 * useSeenDetails, which is told the scroll position, and one handed in; the cells, the menu and
 * the choice of columns draw on both.
 */
import {
  type CSSProperties,
  type KeyboardEvent,
  type MouseEvent,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react';
import type { LibraryMediaDetails } from '../../../../src/domain/library/media-details.ts';
import { resultIdentity, type SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { classNames } from '../../components/class-names.ts';
import { isRow, LongList, type LongListHandle, rowOf } from '../../components/long-list.tsx';
import { EmptyNote } from '../../components/signs.tsx';
import { evenRows } from '../../components/visible-rows.ts';
import { useHost, useHostState } from '../host/host.ts';
import { ColumnHeads } from './column-heads.tsx';
import { searchedFor } from './library-search.ts';
import { newTrackDay } from './new-tracks.ts';
import { columnTracks } from './result-columns.ts';
import styles from './results-table.module.css';
import { queueSong } from './song-actions.ts';
import { SongMenu } from './song-menu.tsx';
import { SONG_ROW_HEIGHT, SongRow } from './song-row.tsx';
import { useSeenDetails } from './use-seen-details.ts';
import { useShownColumns } from './use-shown-columns.ts';
import type { SortedSongs } from './use-sorted-songs.ts';

export interface ResultsTableProps extends Pick<SortedSongs, 'rows' | 'details'> {
  readonly emptyMessage: string;
}

/**
 * Holds the row itself and not its index, so that the menu stays with its song when the rows
 * change under it.
 */
interface OpenMenu {
  readonly row: SearchResultRow;
  readonly x: number;
  readonly y: number;
}

/** The songs that were found, under columns that sort them. */
export function ResultsTable({ rows, details, emptyMessage }: ResultsTableProps) {
  const host = useHost();
  const { state } = host;
  const fileNames = useHostState((current) => current.fileNames);
  const missingMedia = useHostState((current) => current.missingMedia);
  const selectedId = useHostState((current) => current.selectedResultId);
  const isPanelShown = useHostState((current) => current.settings.hostVisiblePanels.library);
  const newDayOf = useHostState(newTrackDay);
  const [menu, setMenu] = useState<OpenMenu | null>(null);
  const list = useRef<LongListHandle>(null);

  const seen = useSeenDetails(rows);
  // What useSeenDetails has read wins over what was handed in; null means that neither map knows
  // the song.
  const detailsOf = (id: string): LibraryMediaDetails | null => seen.details.get(id) ?? details.get(id) ?? null;
  const frame = useRef<HTMLDivElement>(null);
  // The array of both maps is memoized, because a literal would be a new one at every render. This
  // way it changes only when one of the maps does.
  const columns = useShownColumns(
    frame,
    rows,
    useMemo(() => [seen.details, details], [seen.details, details]),
  );
  // Set as CSS variables on the frame, from where everything inside inherits the same tracks.
  const tracks = useMemo(() => columnTracks(columns), [columns]);
  const places = useMemo(() => evenRows(rows.length, SONG_ROW_HEIGHT), [rows]);
  const askedFor = useHostState(searchedFor);
  const selected = useMemo(() => rows.findIndex(({ id }) => id === selectedId), [rows, selectedId]);
  // A selected song that isn't among the rows gives -1. The first row is then current without
  // being shown as chosen: `selected` stays -1 while `current` is 0.
  const current = Math.max(0, selected);

  const select = ({ id }: SearchResultRow) => state.change({ selectedResultId: id });
  // A place beyond the rows selects nothing, which covers place 0 of an empty list.
  const selectPlace = (place: number) => {
    const row = rows[place];
    if (row) select(row);
  };
  // Whatever is looked for next starts at the top.
  // biome-ignore lint/correctness/useExhaustiveDependencies: it runs because something else is wanted.
  useLayoutEffect(() => list.current?.scrollToTop(), [askedFor]);
  // Runs once for each request. The first song is selected before its row gets the focus.
  useWantedFocus(() => {
    selectPlace(0);
    list.current?.focusRow(0);
  });

  // Serves the right click, with the pointer's position, and the keyboard, with the lower left
  // corner of the row. Beside the rows it returns before preventDefault, so the browser's own menu
  // still comes there.
  const openMenu = (event: MouseEvent | KeyboardEvent, x: number, y: number) => {
    // Without a row under the target the index becomes -1, which finds no song. The handlers below
    // rely on the same fallback.
    const row = rows[rowOf(event.target) ?? -1];
    if (!row) return;
    event.preventDefault();
    select(row);
    setMenu({ row, x, y });
  };
  const click = ({ target }: MouseEvent) => {
    const row = rows[rowOf(target) ?? -1];
    if (row && !isOnButton(target)) select(row);
  };
  // The clicks that make up a double click have already selected the song, so it only has to be
  // queued.
  const doubleClick = ({ target }: MouseEvent) => {
    const row = rows[rowOf(target) ?? -1];
    if (row && !isOnButton(target)) queueSong(host, row);
  };
  const keyDown = (event: KeyboardEvent) => {
    const { key, target, shiftKey, ctrlKey, altKey, metaKey } = event;
    const row = rows[rowOf(target) ?? -1];
    // Keys count only when the row itself is the target. Enter on a button inside it keeps its own
    // effect and doesn't queue the song as well.
    if (!row || !isRow(target)) return;
    if (key === 'ContextMenu' || (key === 'F10' && shiftKey)) {
      const { left, bottom } = target.getBoundingClientRect();
      openMenu(event, left, bottom);
    } else if (key === 'Enter' && !shiftKey && !ctrlKey && !altKey && !metaKey) {
      event.preventDefault();
      queueSong(host, row);
    }
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the rows inside are what is worked with.
    <div
      ref={frame}
      className={styles.results}
      style={{ '--columns': tracks.template, '--columns-width': `${tracks.minimumWidth}px` } as CSSProperties}
      onClick={click}
      onDoubleClick={doubleClick}
      onContextMenu={(event) => openMenu(event, event.clientX, event.clientY)}
      onKeyDown={keyDown}
    >
      <LongList
        ref={list}
        label="Songs"
        className={classNames(styles.list, rows.length === 0 && styles.empty)}
        places={places}
        // A song that comes into the library gets another id, and is the same to the host.
        rowId={(index) => rows[index] && resultIdentity(rows[index])}
        askedFor={askedFor}
        current={current}
        onMove={selectPlace}
        onScroll={({ currentTarget }) => seen.look(currentTarget.scrollTop)}
        head={<ColumnHeads columns={columns} />}
        row={(index, top) => {
          // Draws nothing for an index that the rows no longer reach.
          const row = rows[index];
          if (!row) return null;
          const known = detailsOf(row.id);
          return (
            <SongRow
              key={resultIdentity(row)}
              row={row}
              columns={columns}
              fileNames={fileNames}
              details={known}
              missing={missingMedia.has(row.id)}
              isNew={newDayOf(row, known?.dateAdded) !== null}
              index={index}
              count={rows.length}
              top={top}
              chosen={index === selected}
              current={index === current}
            />
          );
        }}
      />
      {rows.length === 0 && <EmptyNote>{emptyMessage}</EmptyNote>}
      {menu && isPanelShown && <SongMenu {...menu} details={detailsOf(menu.row.id)} onClose={() => setMenu(null)} />}
    </div>
  );
}

/** What is pressed in a row for its own sake neither selects nor queues the song. */
const isOnButton = (target: EventTarget): boolean => target instanceof Element && target.closest('button') !== null;

/** The search field hands the focus on to the first song. */
function useWantedFocus(focus: () => void): void {
  const { state } = useHost();
  const isWanted = useHostState((current) => current.resultsFocusWanted);
  // Has no dependency list and so runs after every render, but acts only while the focus is
  // wanted. The wish is cleared before the focus moves, or the next render would take the focus
  // again.
  useEffect(() => {
    if (!isWanted) return;
    state.change({ resultsFocusWanted: false });
    // Once the effects are through: until then React draws no row that could take the focus.
    queueMicrotask(focus);
  });
}
