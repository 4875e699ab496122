/*
 * Holds readXml to the result for one rich document, then to its two kinds of refusal, "malformed"
 * and "limit". The bounds are tiny, so that a few characters reach them, and a test can change
 * single ones through read.
 */
import { expect, test } from 'vitest';
import { readXml, type XmlBounds } from './read-xml.ts';

const BOUNDS: XmlBounds = {
  elements: 4,
  levels: 3,
  attributes: 2,
  nameLength: 5,
  valueLength: 5,
  instructions: 'ignored',
};
const read = (text: string, changes: Partial<XmlBounds> = {}) => readXml(text, { ...BOUNDS, ...changes });

test('text and elements stay in their order, with all that stands for something else', () => {
  const document = `<?xml version="1.0"?><!-- two - lines -->\r\n<é:a b = '&lt;"\t' c="&#x41;&#66;"
    >R&amp;B\r\n<i/><![CDATA[<&]]><?go on?></é:a > `;
  // The tab in an attribute becomes a space, while the line break in the text becomes a plain \n.
  expect(read(document)).toEqual({
    name: 'é:a',
    attributes: new Map([
      ['b', '<" '],
      ['c', 'AB'],
    ]),
    content: ['R&B\n', { name: 'i', attributes: new Map(), content: [] }, '<&'],
  });
});

// Each must fail as malformed, so none may go over a bound first.
test.each([
  '',
  'a',
  '<a>',
  '<a></b>',
  '</a>',
  '<a/><a/>',
  '<a/>b',
  '<a b=c/>',
  '<a b="1"c="2"/>',
  '<a b="1" b="2"/>',
  '<a b="<"/>',
  '<a>&nbsp;</a>',
  '<a>&amp</a>',
  '<a>&#0;</a>',
  '<a>&#x110000;</a>',
  '<a>\u0001</a>',
  '<a>]]></a>',
  '<a><!-- -- --></a>',
  '<a><![CDATA[</a>',
  ' <?xml version="1.0"?><a/>',
  '<!DOCTYPE a><a/>',
  '<!DOCTYPE a [<!ENTITY b "c">]><a>&b;</a>',
  '<1/>',
])('%j is refused', (text) => {
  expect(() => read(text)).toThrow(expect.objectContaining({ reason: 'malformed' }));
});

test('a document may be as large as its bounds, and no larger', () => {
  // These use up the bounds: four elements on three levels, then two attributes with five
  // characters in name and value.
  for (const fits of ['<a><a><a/></a><a/></a>', '<a aaaaa="12345" b=""/>']) expect(() => read(fits)).not.toThrow();
  // Each goes over a single bound by one.
  for (const tooLarge of [
    '<a><a/><a/><a/><a/></a>',
    '<a><a><a><a/></a></a></a>',
    '<a b="" c="" d=""/>',
    '<a aaaaaa=""/>',
    '<a b="123456"/>',
  ]) {
    expect(() => read(tooLarge), tooLarge).toThrow(expect.objectContaining({ reason: 'limit' }));
  }
  expect(() => read('<a><?go?></a>', { instructions: 'refused' })).toThrow();
});

test('hostile text is refused as fast as it is read', () => {
  const long = 200_000;
  const started = performance.now();
  // Long runs that never complete a tag, where a pattern that backtracks badly would take far too
  // long.
  for (const text of [`<a${' '.repeat(long)}`, `<${'a'.repeat(long)}`, `<a b="${'&'.repeat(long)}`, '<'.repeat(long)]) {
    expect(() => read(text)).toThrow();
  }
  expect(performance.now() - started).toBeLessThan(5000);
});
