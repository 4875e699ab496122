import { capturedMetadataValue } from '../../../../src/domain/library/captured-metadata.ts';
import type { LibraryMediaDetails } from '../../../../src/domain/library/media-details.ts';
import {
  brandCodeOf,
  brandNameOf,
  catalogNumberOf,
  trackNumberOf,
} from '../../../../src/domain/library/result-brand.ts';
import type { SearchResultRow } from '../../../../src/domain/library/result-row.ts';
import {
  libraryBpm,
  libraryDate,
  libraryDurationSeconds,
  libraryMusicalKey,
} from '../../../../src/domain/library/track-facts.ts';
import { SOURCE_LABELS } from './sources.ts';

export type CellValue = string | number | null;

/** `details` are those read from the song's file; null: none yet. */
type ReadCell = (row: SearchResultRow, details: LibraryMediaDetails | null, fileName: string) => CellValue;

interface ResultColumn {
  /** In pixels. */
  readonly minimum: number;
  /** Its share of what is left; null: it doesn't grow. */
  readonly share: number | null;
  readonly read: ReadCell;
  /** The song's file may know more than its entry. */
  readonly needsDetails?: true;
}

const captured = ({ metadataFields }: SearchResultRow, key: string) => capturedMetadataValue(metadataFields, key);

const COLUMNS: Readonly<Record<string, ResultColumn>> = {
  title: { minimum: 137, share: 2, read: ({ title }) => title },
  artist: { minimum: 105, share: 1.45, read: ({ artist }) => artist },
  duration: {
    minimum: 65,
    share: null,
    read: (row, details) =>
      libraryDurationSeconds(captured(row, 'duration')) ?? row.durationSeconds ?? details?.durationSeconds ?? null,
    needsDetails: true,
  },
  source: {
    minimum: 90,
    share: 1,
    read: ({ channelName, resultProvider }) => channelName || SOURCE_LABELS[resultProvider],
  },
  code: { minimum: 88, share: null, read: brandCodeOf, needsDetails: true },
  brand: { minimum: 105, share: 0.8, read: brandNameOf, needsDetails: true },
  trackNumber: { minimum: 105, share: null, read: trackNumberOf, needsDetails: true },
  catalogNumber: { minimum: 122, share: null, read: catalogNumberOf, needsDetails: true },
  bpm: {
    minimum: 43,
    share: null,
    read: (row, details) => libraryBpm(captured(row, 'bpm')) ?? row.bpm ?? details?.bpm ?? null,
    needsDetails: true,
  },
  key: {
    minimum: 43,
    share: null,
    read: (row, details) => libraryMusicalKey(captured(row, 'key')) ?? row.musicalKey ?? details?.musicalKey ?? null,
    needsDetails: true,
  },
  date: {
    minimum: 95,
    share: null,
    read: (row, details) =>
      libraryDate(captured(row, 'date added')) ?? row.dateAdded ?? row.localAddedDate ?? details?.dateAdded ?? null,
    needsDetails: true,
  },
  filename: {
    minimum: 145,
    share: 1.5,
    read: ({ resultProvider }, _details, fileName) => (resultProvider === 'local' ? fileName : null),
  },
};

const CUSTOM = 'custom:';
const ACTIONS_WIDTH = 40;
const COLUMN_GAP = 8;
const EDGES = 16;

function columnOf(id: string): ResultColumn {
  const key = id.slice(CUSTOM.length);
  return COLUMNS[id] ?? { minimum: 112, share: 0.8, read: (row) => captured(row, key) };
}

export const needsDetails = (column: string): boolean => columnOf(column).needsDetails === true;

export function columnValue(
  column: string,
  row: SearchResultRow,
  fileName: string,
  details: LibraryMediaDetails | null,
): CellValue {
  return columnOf(column).read(row, details, fileName);
}

const day = new Intl.DateTimeFormat(undefined, { timeZone: 'UTC', year: 'numeric', month: 'short', day: 'numeric' });

export function formatResultCell(column: string, value: CellValue): string {
  if (value === null || value === '') return '';
  if (column === 'duration' && typeof value === 'number') {
    const seconds = Math.round(value);
    return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
  }
  if (column === 'date' && typeof value === 'string') return day.format(new Date(value));
  return String(value);
}

/** One track a column, and a last one for what can be done with the row. */
export function columnTracks(columns: readonly string[]): { readonly template: string; readonly minimumWidth: number } {
  const widths = columns.map(columnOf);
  const tracks = widths.map(({ minimum, share }) =>
    share === null ? `${minimum}px` : `minmax(${minimum}px, ${share}fr)`,
  );
  const minimumWidth = [...widths.map(({ minimum }) => minimum), ACTIONS_WIDTH].reduce(
    (sum, width) => sum + width + COLUMN_GAP,
    EDGES,
  );
  return { template: [...tracks, `${ACTIONS_WIDTH}px`].join(' '), minimumWidth };
}
