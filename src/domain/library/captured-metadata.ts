import { hasControlCharacters } from '../../shared/control-characters.ts';
import { hasExactKeys, isRecord } from '../../shared/record.ts';
import type { CapturedMetadataField } from '../songs/library-version.ts';
import { textKey } from '../songs/text-key.ts';

export const MAX_CAPTURED_METADATA_FIELDS = 64;

const MAX_NAME_LENGTH = 512;
const MAX_VALUE_LENGTH = 4096;

/** Two names with the same key are the same field. */
export function metadataFieldKey(name: string): string {
  return textKey(name);
}

export function validMetadataFieldName(name: unknown): name is string {
  if (typeof name !== 'string' || !isFitForName(name)) return false;
  const key = metadataFieldKey(name);
  // Compatible characters can turn into slashes and braces in the key.
  return key !== '' && isFitForName(key);
}

function isFitForName(text: string): boolean {
  return text.length <= MAX_NAME_LENGTH && !/[{}/\\]/.test(text) && !hasControlCharacters(text);
}

/** True for text that one field may hold: not blank, and never more than one part of a path. */
export function isCapturedValue(value: unknown): value is string {
  return (
    typeof value === 'string' &&
    value.length <= MAX_VALUE_LENGTH &&
    value.trim() !== '' &&
    !/[/\\]/.test(value) &&
    !hasControlCharacters(value)
  );
}

export function validCapturedMetadata(list: unknown): list is readonly CapturedMetadataField[] {
  if (!Array.isArray(list) || list.length > MAX_CAPTURED_METADATA_FIELDS) return false;
  const keys = new Set<string>();
  for (const field of list) {
    if (!isRecord(field) || !hasExactKeys(field, ['name', 'value'])) return false;
    if (!validMetadataFieldName(field.name) || !isCapturedValue(field.value)) return false;
    keys.add(metadataFieldKey(field.name));
  }
  return keys.size === list.length;
}

export function capturedMetadataValue(
  fields: readonly CapturedMetadataField[] | null | undefined,
  key: string,
): string | null {
  return fields?.find((field) => metadataFieldKey(field.name) === key)?.value ?? null;
}
