/*
 * Pins down which room codes are accepted, which sentence refuses the others, and that a link must
 * match origin and code exactly.
 */
import { expect, test } from 'vitest';
import { validateSessionSlug, validSessionLink } from './session-link.ts';

const FORM = 'Use 3–48 lowercase letters, numbers or hyphens, with a letter or number at each end.';
const RESERVED = 'That session name is reserved. Choose another name.';

// Lengths 48 and 49 stand on both sides of the upper limit. "v1" is too short as well, so its row
// holds only while reserved names are checked before the form.
test.each([
  ['a--b', null],
  ['a'.repeat(48), null],
  ['a'.repeat(49), FORM],
  ['ab', FORM],
  ['-abc', FORM],
  ['abc-', FORM],
  ['Abc', FORM],
  ['abc\n', FORM],
  [null, FORM],
  ['healthz', RESERVED],
  ['v1', RESERVED],
])('room code %o', (code, refusal) => {
  expect(validateSessionSlug(code)).toBe(refusal);
});

test('only the relay itself gives a join link', () => {
  const isLink = (link: unknown, code: unknown) => validSessionLink(link, code, 'https://relay.example');
  expect(isLink('https://relay.example/friday', 'friday')).toBe(true);
  expect(isLink('https://relay.example/friday/', 'friday')).toBe(false);
  expect(isLink('https://other.example/friday', 'friday')).toBe(false);
  expect(isLink('https://relay.example/admin', 'admin')).toBe(false);
  // Written into a link, null reads "null", which would pass as a code; the check of the type
  // refuses it.
  expect(isLink('https://relay.example/null', null)).toBe(false);
});
