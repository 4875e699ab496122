/*
 * Pins down the edges of both formats: negative and NaN counts, the step at 1024, and the largest
 * unit of each.
 */
import { expect, test } from 'vitest';
import { formatByteSize, formatFileSize } from './byte-size.ts';

test.each([
  [-5, '0 B'],
  [Number.NaN, '0 B'],
  [1023.4, '1023 B'],
  [1024, '1.0 KiB'],
  [3_565_158, '3.4 MiB'],
  [5 * 1024 ** 4, '5120.0 GiB'],
])('%d bytes counted are %s', (bytes, text) => {
  expect(formatByteSize(bytes)).toBe(text);
});

test('the size of a file goes up to TiB', () => {
  expect([512, 1024 ** 2, 5 * 1024 ** 4].map(formatFileSize)).toEqual(['512 B', '1 MiB', '5 TiB']);
});
