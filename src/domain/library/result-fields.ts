import { Refusal } from '../../shared/refusal.ts';
import type { CapturedMetadataField } from '../songs/library-version.ts';
import { metadataFieldKey, validMetadataFieldName } from './captured-metadata.ts';

/** The columns that every song list can show, in the order in which they stand. */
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
  // Catalog numbers were a captured field before they had a column of their own.
  const fields = entries.map((entry) => (entry === 'custom:catalog number' ? 'catalogNumber' : entry));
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
