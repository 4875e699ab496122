/*
 * Defines for each column of the song results how wide it may be, how its value is read from a
 * row, and whether the song's file has a say in it. Callers pass a column id, and columnOf
 * resolves it to a built-in definition or to one made up on the spot for a custom column. Reading,
 * the check for unsure cells and the track widths all go through that lookup, while formatting
 * works on the value that was read.
 */
import { capturedMetadataValue } from '../../../../src/domain/library/captured-metadata.ts';
import type { LibraryMediaDetails } from '../../../../src/domain/library/media-details.ts';
import {
  brandCodeOf,
  brandNameOf,
  catalogNumberOf,
  trackNumberOf,
} from '../../../../src/domain/library/result-brand.ts';
import type { LibraryResultFieldId } from '../../../../src/domain/library/result-fields.ts';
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
export type ReadCell = (
  row: SearchResultRow,
  details: LibraryMediaDetails | null,
  fileNames: Readonly<Record<string, string>>,
) => CellValue;

interface ResultColumn {
  /** In pixels. */
  readonly minimum: number;
  /** Its share of what is left; null: it doesn't grow. */
  readonly share: number | null;
  readonly read: ReadCell;
  /** What the song's file says: counts for more than its entry, stands in for it, or (absent) says nothing. */
  readonly fromFile?: 'first' | 'last';
}

const captured = ({ metadataFields }: SearchResultRow, key: string) => capturedMetadataValue(metadataFields, key);

/**
 * In the readers, ?? passes over null and undefined alone, so a 0 would stand.
 */
const COLUMNS: Readonly<Record<LibraryResultFieldId, ResultColumn>> = {
  title: { minimum: 137, share: 2, read: ({ title }) => title },
  artist: { minimum: 105, share: 1.45, read: ({ artist }) => artist },
  duration: {
    minimum: 65,
    share: null,
    // The captured value comes first, then the row's own, and the file's details fill in last.
    read: (row, details) =>
      libraryDurationSeconds(captured(row, 'duration')) ?? row.durationSeconds ?? details?.durationSeconds ?? null,
    fromFile: 'last',
  },
  source: {
    minimum: 90,
    share: 1,
    // An empty channel name counts as none here, and the label of the source takes its place.
    read: ({ channelName, resultProvider }) => channelName || SOURCE_LABELS[resultProvider],
  },
  code: { minimum: 88, share: null, read: brandCodeOf, fromFile: 'first' },
  brand: { minimum: 105, share: 0.8, read: brandNameOf, fromFile: 'first' },
  trackNumber: { minimum: 105, share: null, read: trackNumberOf, fromFile: 'first' },
  catalogNumber: { minimum: 122, share: null, read: catalogNumberOf, fromFile: 'first' },
  bpm: {
    minimum: 43,
    share: null,
    read: (row, details) => libraryBpm(captured(row, 'bpm')) ?? row.bpm ?? details?.bpm ?? null,
    fromFile: 'last',
  },
  key: {
    minimum: 43,
    share: null,
    read: (row, details) => libraryMusicalKey(captured(row, 'key')) ?? row.musicalKey ?? details?.musicalKey ?? null,
    fromFile: 'last',
  },
  date: {
    minimum: 95,
    share: null,
    read: (row, details) =>
      libraryDate(captured(row, 'date added')) ?? row.dateAdded ?? row.localAddedDate ?? details?.dateAdded ?? null,
    fromFile: 'last',
  },
  filename: {
    minimum: 145,
    share: 1.5,
    // Rows that aren't local give null, as does a local one whose name is absent or empty.
    read: ({ id, resultProvider }, _details, fileNames) => (resultProvider === 'local' && fileNames[id]) || null,
  },
};

/**
 * A Map and not the plain object, so that an id such as "constructor" finds nothing inherited.
 */
const BUILT_IN: ReadonlyMap<string, ResultColumn> = new Map(Object.entries(COLUMNS));
const CUSTOM = 'custom:';
const ACTIONS_WIDTH = 40;
const COLUMN_GAP = 8;
const EDGES = 16;

function columnOf(id: string): ResultColumn {
  const builtIn = BUILT_IN.get(id);
  if (builtIn) return builtIn;
  // An id that isn't built in is taken to carry the prefix, whose seven characters are cut off:
  // "custom:mood" reads the captured field "mood".
  const key = id.slice(CUSTOM.length);
  return { minimum: 112, share: 0.8, read: (row) => captured(row, key) };
}

export const cellReader = (column: string): ReadCell => columnOf(column).read;

export const isReadFromFile = (column: string): boolean => columnOf(column).fromFile !== undefined;

/** The song's file may say something else than `cell`, or something at all. */
export function isUnsure(column: string, cell: CellValue): boolean {
  // A brand is unsure whatever its cell holds, a bpm only while it is null: 120 is settled. A
  // title or a custom column is never unsure.
  const { fromFile } = columnOf(column);
  return fromFile === 'first' || (fromFile === 'last' && cell === null);
}

/**
 * Fixed to UTC, because a date without a time is parsed as midnight UTC and would show as the day
 * before west of it.
 */
const day = new Intl.DateTimeFormat(undefined, { timeZone: 'UTC', year: 'numeric', month: 'short', day: 'numeric' });

export function formatResultCell(column: string, value: CellValue): string {
  if (value === null || value === '') return '';
  if (column === 'duration' && typeof value === 'number') {
    // Rounded before it is split, so that 119.6 becomes 2:00 and not 1:60.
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
  // The sum starts with the edges and adds a gap after each track, the one for actions included.
  // Title and artist alone need 16 + (137 + 8) + (105 + 8) + (40 + 8) = 322 pixels.
  const minimumWidth = [...widths.map(({ minimum }) => minimum), ACTIONS_WIDTH].reduce(
    (sum, width) => sum + width + COLUMN_GAP,
    EDGES,
  );
  return { template: [...tracks, `${ACTIONS_WIDTH}px`].join(' '), minimumWidth };
}
