/*
 * Holds `mediaRange` to a table of headers for a file of 300 bytes, whose last byte is number 299.
 */
import { expect, test } from 'vitest';
import { type ByteRange, mediaRange } from './media-range.ts';

/**
 * `bytes=300-` begins one past the last byte and `bytes=-0` asks for no bytes. Two ranges or a
 * space don't fit the pattern at all.
 */
const REFUSED = ['', 'bytes=-0', 'bytes=-', 'bytes=100-50', 'bytes=300-', 'bytes=0-1,5-6', 'bytes= 0-1', 'items=0-1'];

test.each<readonly [string | null, ByteRange | null]>([
  [null, { start: 0, end: 299, partial: false }],
  ['bytes=0-', { start: 0, end: 299, partial: true }],
  ['bytes=100-199', { start: 100, end: 199, partial: true }],
  ['bytes=100-99999', { start: 100, end: 299, partial: true }],
  ['bytes=-500', { start: 0, end: 299, partial: true }],
  ['bytes=-20', { start: 280, end: 299, partial: true }],
  [`bytes=${'9'.repeat(30)}-`, null],
  ...REFUSED.map((header) => [header, null] as const),
])('"%s" of 300 bytes', (header, range) => {
  expect(mediaRange(header, 300)).toEqual(range);
});
