/*
 * Checks how captured metadata fields are looked up by key and which lists of them are accepted,
 * including the limits on count and length.
 */
import { expect, test } from 'vitest';
import { capturedMetadataValue, validCapturedMetadata } from './captured-metadata.ts';

test('a field is found by its key, the first one first', () => {
  // Both names have the key `release date`, so the order decides.
  const fields = [
    { name: ' Release  DATE', value: '2024-03-05' },
    { name: 'release date', value: '2020-01-01' },
  ];
  expect(capturedMetadataValue(fields, 'release date')).toBe('2024-03-05');
  // The second argument must already be a key. It is compared as it stands, and capitals never
  // occur in the key of this name.
  expect(capturedMetadataValue(fields, 'Release Date')).toBeNull();
  expect(capturedMetadataValue(undefined, 'release date')).toBeNull();
});

const field = { name: 'Mood', value: 'Sad' };

// Each row is a list and whether it is valid. Full-width letters count as the plain ones, so `ｍｏｏｄ
// ` duplicates `Mood`.
test.each([
  [[field, { name: 'Era', value: 'x'.repeat(4096) }], true],
  [Array.from({ length: 64 }, (_, index) => ({ name: `${index}`, value: 'x' })), true],
  [Array.from({ length: 65 }, (_, index) => ({ name: `${index}`, value: 'x' })), false],
  [[field, { name: 'ｍｏｏｄ ', value: 'Glad' }], false],
  [[{ ...field, more: 1 }], false],
  [[{ ...field, value: 'a/b' }], false],
  [[{ ...field, value: ' ' }], false],
  [[{ ...field, value: 'x'.repeat(4097) }], false],
  [[{ ...field, name: 'a{b' }], false],
  [[{ ...field, name: 'a／b' }], false],
  // One character whose key has eighteen.
  [[{ ...field, name: '\ufdfa'.repeat(40) }], false],
  [{ 0: field, length: 1 }, false],
])('captured fields (%#): %#', (list, valid) => {
  expect(validCapturedMetadata(list)).toBe(valid);
});
