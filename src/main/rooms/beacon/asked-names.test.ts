/*
 * Checks `askedNames` with a table of messages and with random bytes. `dns-packet` encodes the two
 * ordinary messages; the others are put together by hand from a header and raw bytes, because they
 * lie about their length, loop or repeat themselves.
 */
import { encode } from 'dns-packet';
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { askedNames } from './asked-names.ts';

const SERVICE = '_qmr-karaoke._tcp.local';
const QUESTION = { type: 'PTR', name: SERVICE } as const;
/** The name of the first question stands behind the header. */
const TO_FIRST_NAME = [0xc0, 12];

/** `rest`: questions, byte by byte. */
const asking = (questions: number, rest: readonly number[]) =>
  Buffer.from([0, 0, 0, 0, questions >> 8, questions & 0xff, 0, 0, 0, 0, 0, 0, ...rest]);
/**
 * Type 12 is PTR and class 1 the internet: the four bytes that follow each name.
 */
const withType = (...name: readonly number[]) => [...name, 0, 12, 0, 1];
/**
 * Only for ASCII, where the number of characters is also the number of bytes.
 */
const part = (text: string) => [text.length, ...Buffer.from(text)];
const repeated = (times: number, bytes: readonly number[]) => Array.from({ length: times }, () => bytes).flat();

// Offsets count from the start of the message. "tv" takes bytes 12 to 14, so a pointer to 15
// continues with "local". The name that leads to itself is given up at its ninth pointer. The
// longest name fills 127 times 2, or 254 bytes with its dots, and of 10,000 questions 64 are read.
test.each<[what: string, message: Uint8Array, names: readonly string[]]>([
  ['questions', encode({ questions: [{ type: 'A', name: 'Été.local' }, QUESTION] }), ['Été.local', SERVICE]],
  ['an answer', encode({ type: 'response', questions: [QUESTION] }), []],
  [
    'names that go on in another one',
    asking(3, [
      ...withType(...part('tv'), ...part('local'), 0),
      ...withType(...part('bar'), 0xc0, 15),
      ...withType(...TO_FIRST_NAME),
    ]),
    ['tv.local', 'bar.local', 'tv.local'],
  ],
  ['a name that leads to itself', asking(2, withType(...part('a'), ...TO_FIRST_NAME)), []],
  ['fewer questions than it says', asking(9, withType(...part('tv'), 0)), ['tv']],
  [
    '10,000 questions for the longest name',
    asking(10_000, [...withType(...repeated(127, part('a')), 0), ...repeated(9_999, withType(...TO_FIRST_NAME))]),
    Array(64).fill(Array(127).fill('a').join('.')),
  ],
])('of %s it reads the first names', (_, message, names) => {
  expect(askedNames(Buffer.from(message))).toEqual(names);
});

test('no bytes make it fail', () => {
  const anything = fc.uint8Array({ maxLength: 600 });
  // The header is valid and asks for 64 names, so that the random bytes do reach the reading of
  // names.
  return fc.assert(fc.property(anything, (bytes) => askedNames(asking(64, [...bytes])).length <= 64));
});
