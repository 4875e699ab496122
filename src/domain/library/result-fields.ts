import { Refusal } from '../../shared/refusal.ts';
import type { CapturedMetadataField } from '../songs/library-version.ts';
import { metadataFieldKey, validMetadataFieldName } from './captured-metadata.ts';

/**
 * The columns that every song list can show, in the order in which they stand. A host may have chosen a captured field
 * whose name a new column takes: that choice becomes the column.
 *
 * To add one: its name here, and in `ui/src/renderer/library/result-columns.ts` its width and what it reads of a song.
 */
export const LIBRARY_RESULT_FIELDS = [
  { id: 'title', label: 'Name / Title' },
  { id: 'artist', label: 'Artist' },
  { id: 'duration', label: 'Duration' },
  { id: 'source', label: 'Source' },
  { id: 'code', label: 'DJ Code' },
  { id: 'brand', label: 'Brand' },
  { id: 'trackNumber', label: 'Track Number' },
  { id: 'catalogNumber', label: 'Catalog Number' },
  { id: 'bpm', label: 'BPM' },
  { id: 'key', label: 'Key' },
  { id: 'date', label: 'Date Added' },
  { id: 'filename', label: 'Filename' },
] as const;

export type LibraryResultFieldId = (typeof LIBRARY_RESULT_FIELDS)[number]['id'];

export const DEFAULT_LIBRARY_RESULT_FIELDS: readonly string[] = [
  'title',
  'artist',
  'duration',
  'source',
  'code',
  'brand',
  'date',
];

export const MAX_LIBRARY_RESULT_FIELDS = 128;

const CUSTOM = 'custom:';
const BUILT_IN_IDS: ReadonlySet<string> = new Set(LIBRARY_RESULT_FIELDS.map((field) => field.id));
const BUILT_IN_KEYS: ReadonlySet<string> = new Set(LIBRARY_RESULT_FIELDS.map((field) => metadataFieldKey(field.label)));

/** There from the first day: no host ever had a captured field in their place. */
const FIRST_COLUMNS: ReadonlySet<string> = new Set<LibraryResultFieldId>([
  'title',
  'artist',
  'duration',
  'source',
  'code',
  'brand',
  'trackNumber',
  'bpm',
  'key',
  'date',
  'filename',
]);
const COLUMNS_ONCE_CAPTURED: ReadonlyMap<unknown, string> = new Map(
  LIBRARY_RESULT_FIELDS.filter(({ id }) => !FIRST_COLUMNS.has(id)).map(({ id, label }) => [
    CUSTOM + metadataFieldKey(label),
    id,
  ]),
);

/** The column that has taken the place of a captured field, or what was given. */
export function presentResultField<Field>(field: Field): Field | string {
  return COLUMNS_ONCE_CAPTURED.get(field) ?? field;
}

/** True for the column of a field that was captured from file names. */
export function isCustomLibraryResultField(id: string): boolean {
  return id.startsWith(CUSTOM);
}

export function isLibraryResultField(value: unknown): value is string {
  if (typeof value !== 'string') return false;
  if (!isCustomLibraryResultField(value)) return BUILT_IN_IDS.has(value);
  const key = value.slice(CUSTOM.length);
  return validMetadataFieldName(key) && key === metadataFieldKey(key) && !BUILT_IN_KEYS.has(key);
}

export function parseLibraryResultFields(value: unknown): string[] {
  const entries: readonly unknown[] = Array.isArray(value) ? value : [];
  const fields = entries.map(presentResultField);
  const chosen = new Set(fields);
  if (
    fields.length > MAX_LIBRARY_RESULT_FIELDS ||
    !fields.every(isLibraryResultField) ||
    !chosen.has('title') ||
    chosen.size !== fields.length
  ) {
    throw new Refusal('Invalid library result fields. Keep the title field and list each field once.');
  }
  const builtIn = LIBRARY_RESULT_FIELDS.map((field) => field.id).filter((id) => chosen.has(id));
  return [...builtIn, ...fields.filter(isCustomLibraryResultField)];
}

export interface LibraryResultFieldOption {
  readonly id: string;
  readonly label: string;
}

/** The columns to choose from: a chosen one stays on offer after its last song has gone. */
export function libraryResultFieldOptions(
  versions: Iterable<{ readonly metadataFields?: readonly CapturedMetadataField[] }>,
  chosen: readonly string[],
): LibraryResultFieldOption[] {
  const labels = new Map<string, string>(LIBRARY_RESULT_FIELDS.map((field) => [field.id, field.label]));
  const offer = (id: string, label: string) => {
    if (!labels.has(id)) labels.set(id, label);
  };
  for (const version of versions) {
    for (const { name } of version.metadataFields ?? []) {
      const key = metadataFieldKey(name);
      if (!BUILT_IN_KEYS.has(key)) offer(CUSTOM + key, name);
    }
  }
  for (const id of chosen) {
    if (isCustomLibraryResultField(id)) offer(id, id.slice(CUSTOM.length));
  }
  return Array.from(labels, ([id, label]) => ({ id, label }));
}
