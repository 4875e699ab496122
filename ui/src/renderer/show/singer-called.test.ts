/*
 * Checks for each typed text both whom it calls and whom the list offers, in order. All cases
 * share one set of singers, in which several names differ only in accents or capitals.
 */
import { expect, test } from 'vitest';
import { singerCalled, singerEntries, singersLike } from './singer-called.ts';

/**
 * The order matters: the last "Jo" is the one that becomes "Jo (2)", and equally good matches are
 * listed in this order.
 */
const NAMES = [
  'Anna',
  'Jonah',
  'Jo',
  'José',
  'Jose',
  'JOSE',
  'Zoe',
  'Chloë',
  'O’Brien',
  'Søren',
  'Mary',
  'さくら',
  'がく',
  'أمل',
  'Jo',
];
const singers = singerEntries(NAMES.map((name, place) => ({ id: String(place), name })));

test.each([
  ['Ann', undefined, ['Anna']],
  ['jo', 'Jo', ['Jo', 'Jonah', 'José', 'Jose', 'JOSE', 'Jo (2)']],
  ['Jo (2)', 'Jo (2)', ['Jo (2)']],
  ['Johnny', undefined, []],
  ['Mary ', 'Mary', ['Mary']],
  ['Mary A', undefined, []],
  // Not every keyboard has all letters.
  ['chloe', 'Chloë', ['Chloë']],
  ['soren', 'Søren', ['Søren']],
  ["O'BRIEN", 'O’Brien', ['O’Brien']],
  // Whoever types them means them.
  ['José', 'José', ['José', 'Jose', 'JOSE']],
  ['jose', 'Jose', ['Jose', 'José', 'JOSE']],
  ['JOSE', 'JOSE', ['JOSE', 'José', 'Jose']],
  ['Zoé', undefined, ['Zoe']],
  ['さ', undefined, ['さくら']],
  ['かく', undefined, []],
  ['أمل', 'أمل', ['أمل']],
])('"%s" calls %s, and the list has %s', (typed, called, like) => {
  // The two can differ: "Zoé" calls nobody, yet Zoe is listed, because beginnings are compared
  // without accents.
  expect(singerCalled(singers, typed)?.text).toBe(called);
  expect(singersLike(singers, typed).map(({ text }) => text)).toEqual(like);
});
