import { expect, test } from 'vitest';
import { singerCalled } from './singer-called.ts';

const NAMES = ['Anna', 'John', 'Jo', 'José', 'Jose', 'Zoe', 'Chloë', 'O’Brien', 'Mary', 'さくら', 'がく', 'أمل'];
const singers = NAMES.map((name) => ({ id: name, name }));

test.each([
  ['J', 'John'],
  ['jo', 'Jo'],
  ['joh', 'John'],
  ['Andy', undefined],
  ['Johnny', undefined],
  ['Mary ', 'Mary'],
  ['Mary A', undefined],
  // Not every keyboard has all letters.
  ['chloe', 'Chloë'],
  ["O'B", 'O’Brien'],
  // Whoever types them means them.
  ['José', 'José'],
  ['jose', 'Jose'],
  ['Zoé', undefined],
  ['さ', 'さくら'],
  ['か', undefined],
  ['أم', 'أمل'],
  [' ', undefined],
])('"%s" calls %s', (typed, name) => {
  expect(singerCalled(singers, typed)?.name).toBe(name);
});
