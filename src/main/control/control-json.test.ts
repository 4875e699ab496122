/*
 * Pins down the text controlJson gives, the names it hides, and the limits at which it throws.
 */
import { expect, test } from 'vitest';
import { controlJson } from './control-json.ts';

const nested = (depth: number): unknown => (depth === 0 ? 1 : [nested(depth - 1)]);

test('a reply is plain JSON of at most so many bytes', () => {
  const value = { a: ['é\t"\u0001', '🎤 \ud83c', null, true, -1.5e-7], b: {}, c: undefined, d: [] };
  const text = JSON.stringify(value);
  expect(controlJson(value, Buffer.byteLength(text))).toBe(text);
  // The limit counts bytes, not characters, and one byte too few is enough.
  expect(() => controlJson(value, Buffer.byteLength(text) - 1)).toThrow('exceeds');
});

test('no secret leaves in a reply, however deep it stands', () => {
  const value = { list: [{ Token: 'x', API_KEY: { a: 1 } }], credentials: undefined, accessToken: 'seen' };
  // The whole name must match, so accessToken stays.
  expect(JSON.parse(controlJson(value, 1000))).toEqual({
    list: [{ Token: '[redacted]', API_KEY: '[redacted]' }],
    credentials: '[redacted]',
    accessToken: 'seen',
  });
});

test('too deep or too much is refused, and what JSON can’t hold is a fault', () => {
  // The innermost 1 stands at depth 32, which still passes.
  expect(controlJson(nested(32), 1000)).toBe(JSON.stringify(nested(32)));
  expect(() => controlJson(nested(33), 1000)).toThrow('exceeds');
  // The array counts as a value too, which makes 100,001, while its text is far below the byte
  // limit.
  expect(() => controlJson(Array(100_000).fill(0), 1e7)).toThrow('exceeds');
  expect(() => controlJson({ a: Number.NaN }, 1000)).toThrow('NaN');
});
