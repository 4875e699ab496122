/*
 * Checks that brand names resolve to their codes, and that a producer's catalog number is accepted
 * only in its full form and for the brand it belongs to.
 */
import { expect, test } from 'vitest';
import {
  fullProducerCatalogNumber,
  parseProducerCatalogNumber,
  verifiedProducerCatalogNumber,
} from './catalog-number.ts';
import { KARAOKE_BRANDS, karaokeBrand } from './karaoke-brands.ts';

test.each([
  ['Mr Entertainer', 'MR'],
  ['mr. entertainer karaoke', 'MR'],
  ['kfun c', 'KV'],
  ['Party Tyme Karaoke', 'PT'],
  ['ＳＦ', 'SF'],
  ['---', undefined],
  ['', undefined],
  ['Songbarn', undefined],
])('the brand "%s" is %s', (text, code) => {
  expect(karaokeBrand(text)?.code).toBe(code);
});

test('no two brands share a name', () => {
  for (const brand of KARAOKE_BRANDS) {
    // `toBe` compares identity, so a name shared by two brands fails for the one that the lookup
    // doesn't return.
    for (const text of [brand.code, brand.name, ...brand.aliases]) expect(karaokeBrand(text)).toBe(brand);
  }
});

// The part before the number may have 40 characters, an `A` and 39 `B`s; one more gives null.
test.each([
  ['trnw-0123', 'TRNW-0123'],
  ['AB_CD-12', 'AB_CD-12'],
  [`A${'B'.repeat(39)}-1`, `A${'B'.repeat(39)}-1`],
  [`A${'B'.repeat(40)}-1`, null],
  [`SF-${'1'.repeat(33)}`, null],
  ['1234-56', null],
  ['SF-', null],
  ['SF 123', null],
  ['SF--1', null],
  [12, null],
])('%j in full: %j', (value, number) => {
  expect(fullProducerCatalogNumber(value)).toBe(number);
});

test.each([
  ['KV-12543', 'KaraFun', 'KV-12543'],
  // The brand is what stands before the last hyphen, and keeps its own spelling.
  ['kfun-c-77', 'KV', 'KFUN-C-77'],
  ['XYZ-9', 'xyz', 'XYZ-9'],
  ['SF-0001', 'PT', null],
  ['SF-0001', '', null],
  ['SF-0001', undefined, null],
])('%s of the brand %s: %j', (value, brand, number) => {
  expect(parseProducerCatalogNumber(value, brand)).toBe(number);
  expect(verifiedProducerCatalogNumber(brand, value, 'creator-catalog')).toBe(number);
  // The same number and brand give null when the source is a file name, even in the rows where
  // they agree.
  expect(verifiedProducerCatalogNumber(brand, value, 'file-name')).toBe(null);
});
