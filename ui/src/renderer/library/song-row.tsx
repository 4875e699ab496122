/*
 * Draws one song of the result list as a choice with one cell per column. The row's values run
 * through the column's reader and formatter to a text, and that text becomes either a plain cell
 * or, where a facet can be derived, a button that starts browsing by it. The title column goes its
 * own way because it carries badges. Details read from the song's file may arrive after the first
 * drawing, so the cells also have to work with null.
 */
import { type CSSProperties, memo } from 'react';
import { type BrowseFacet, browseFacetFor } from '../../../../src/domain/library/browse-facet.ts';
import type { LibraryMediaDetails } from '../../../../src/domain/library/media-details.ts';
import { catalogNumberOf } from '../../../../src/domain/library/result-brand.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import { classNames } from '../../components/class-names.ts';
import { Icon } from '../../components/icon.tsx';
import { Choice, type ChoicePlace } from '../../components/long-list.tsx';
import { Badge } from '../../components/signs.tsx';
import { KjPickStar } from '../collections/kj-pick-star.tsx';
import { useHost } from '../host/host.ts';
import { browseFacet } from './browse-library.ts';
import { cellReader, formatResultCell } from './result-columns.ts';
import styles from './song-row.module.css';
import { SOURCE_COLORS } from './sources.ts';

/**
 * In pixels. The lookup of seen details divides the scroll offset by it: scrolled down 1000, row
 * 25 is on top, which its steps of 16 round down to row 16. A style that gives rows another height
 * would make it read the wrong songs' files.
 */
export const SONG_ROW_HEIGHT = 40;

export interface SongRowProps extends ChoicePlace {
  readonly row: SearchResultRow;
  readonly columns: readonly string[];
  readonly fileNames: Readonly<Record<string, string>>;
  /** Null: not read yet. */
  readonly details: LibraryMediaDetails | null;
  /** Its file is not where it was. */
  readonly missing: boolean;
  /** One of the latest tracks. */
  readonly isNew: boolean;
}

/**
 * Thanks to memo a row is drawn again when one of its props changes identity, so a parent that
 * builds new `columns` or `fileNames` objects each time would redraw the whole list.
 */
export const SongRow = memo(function SongRow(props: SongRowProps) {
  // What is left in `place` are the props of ChoicePlace. They go to Choice untouched, and
  // `place.current` also decides whether the buttons in this row can be reached by Tab.
  const { row, columns, fileNames, details, missing, isNew, ...place } = props;
  return (
    <Choice
      {...place}
      className={classNames(styles.song, (missing || row.catalogOnly) && styles.unplayable)}
      style={{ '--source': SOURCE_COLORS[row.resultProvider] } as CSSProperties}
    >
      {columns.map((column) => {
        if (column === 'title') return <Title key={column} row={row} missing={missing} isNew={isNew} />;
        const text = formatResultCell(column, cellReader(column)(row, details, fileNames));
        const facet = facetOf(column, row, details);
        // A blank text stays a plain cell even with a facet, since a button without words could
        // not be seen or named.
        return facet && text.trim() !== '' ? (
          <BrowseLink key={column} facet={facet} text={text} reachable={place.current} />
        ) : (
          <Cell key={column} column={column} row={row} text={text} />
        );
      })}
      <span className={styles.actions}>
        <KjPickStar row={row} reachable={place.current} />
      </span>
    </Choice>
  );
});

function Title({ row, missing, isNew }: Pick<SongRowProps, 'row' | 'missing' | 'isNew'>) {
  const { title, isDuet, source } = row;
  // The number is asked for KaraFun songs alone and shows in the tip, after the title and a dot;
  // an empty one leaves the title by itself.
  const number = source?.provider === 'karafun' ? catalogNumberOf(row, null) : '';
  return (
    <span className={styles.title}>
      <span dir="auto" title={number === '' ? title : `${title} · ${number}`}>
        {title}
      </span>
      {isNew && <Badge tone="new">New</Badge>}
      {isDuet && <Badge>Duet</Badge>}
      {missing && (
        <span className={styles.sign} title="File missing">
          <Icon name="warning" />
          <Badge tone="bad">File missing</Badge>
        </span>
      )}
    </span>
  );
}

interface CellProps {
  readonly column: string;
  readonly row: SearchResultRow;
  readonly text: string;
}

function Cell({ column, row, text }: CellProps) {
  const isCatalogOnly = column === 'source' && row.catalogOnly !== undefined;
  const tip = isCatalogOnly ? 'Catalog search only. Playback is not connected for this service.' : text;
  return (
    <span
      className={classNames(styles.cell, isCatalogOnly && styles.whole)}
      data-column={column}
      dir="auto"
      title={tip}
    >
      {isCatalogOnly ? `${text} · Catalog` : text}
    </span>
  );
}

/** What a click on the cell looks through. */
function facetOf(column: string, row: SearchResultRow, details: LibraryMediaDetails | null): BrowseFacet | null {
  // The artist comes straight from the row. Code and brand share one facet, which may need the
  // file's details and can be null; the cell is then not clickable.
  if (column === 'artist') return { kind: 'artist', label: row.artist };
  return column === 'code' || column === 'brand' ? browseFacetFor(row, details) : null;
}

interface BrowseLinkProps {
  readonly facet: BrowseFacet;
  readonly text: string;
  /** By Tab. */
  readonly reachable: boolean;
}

/**
 * With tabIndex -1 the button still takes clicks but is left out of the Tab order, so Tab doesn't
 * stop in each row of a long list.
 */
function BrowseLink({ facet, text, reachable }: BrowseLinkProps) {
  const host = useHost();
  const label = `Browse songs ${facet.kind === 'artist' ? 'by' : 'from'} ${text}`;
  return (
    <button
      type="button"
      dir="auto"
      title={label}
      aria-label={label}
      tabIndex={reachable ? 0 : -1}
      className={classNames(styles.cell, styles.link)}
      onClick={() => browseFacet(host, facet)}
    >
      {text}
    </button>
  );
}
