/*
 * Checks by example the rules for the room's public address, QR code, theme, accent colour and
 * provider search. Each test hands plain values straight to a function and compares the answer
 * with a literal, so no show or relay has to be running.
 */
import { expect, test } from 'vitest';
import { validProviderQuery } from './provider-query.ts';
import { nextAccentColor } from './vocabularies.ts';
import { publicRoomUrl, resolveMelvaneTheme, roomShareUrl } from './workspace.ts';

const RELAY = 'https://relay.example';

// The last address has 20 characters before the 481 of the filler, so 501 in all, one more than
// publicRoomUrl takes.
test.each([
  ['https://example.com', 'https://example.com/'],
  ['HTTP://Example.com/a?b#c', 'http://example.com/a?b#c'],
  ['https://example.com/a b', null],
  ['https://example.com/\u007f', null],
  ['ftp://example.com', null],
  ['javascript:alert(1)', null],
  ['https://user@example.com', null],
  ['https://:secret@example.com', null],
  ['example.com', null],
  [`https://example.com/${'x'.repeat(481)}`, null],
])('%s as a public address', (text, address) => {
  expect(publicRoomUrl(text)).toBe(address);
});

test('the QR code leads to the open room, or to the host’s own address while it is open', () => {
  const room = { state: 'online', slug: 'friday', joinUrl: `${RELAY}/friday` };
  expect(roomShareUrl(room, '', RELAY)).toBe(`${RELAY}/friday`);
  expect(roomShareUrl(room, 'https://example.com', RELAY)).toBe('https://example.com/');
  expect(roomShareUrl(room, 'example', RELAY)).toBeNull();
  // The host's own address is passed each time: it must not stand in for a room that is missing,
  // reconnecting or joined through another origin.
  for (const closed of [
    null,
    { ...room, state: 'reconnecting' },
    { ...room, joinUrl: 'https://other.example/friday' },
  ]) {
    expect(roomShareUrl(closed, 'https://example.com', RELAY)).toBeNull();
  }
});

test('only the system theme follows the system', () => {
  expect([resolveMelvaneTheme('system', true), resolveMelvaneTheme('system', false)]).toEqual(['night', 'day']);
  expect(resolveMelvaneTheme('day', true)).toBe('day');
});

test('accent colours go round', () => {
  expect(['blue', 'pink', 'purple', 'green'].map(nextAccentColor)).toEqual(['pink', 'purple', 'blue', 'blue']);
});

test('a provider search has 2 to 200 characters on one line', () => {
  // ' a ' has three characters and still fails, so blanks at the ends don't count.
  const queries = [' ab ', 'x'.repeat(200), ' a ', 'x'.repeat(201), 'a\tb', null];
  expect(queries.map(validProviderQuery)).toEqual([true, true, false, false, false, false]);
});
