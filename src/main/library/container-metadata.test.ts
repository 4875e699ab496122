/*
 * Checks what is read from probed container data: details for a song, and the stored catalog
 * number as evidence.
 */
import { expect, test } from 'vitest';
import { readCatalogTag, readContainerMetadata } from './container-metadata.ts';

// Unusable values are left out. An unreadable `bpm` isn't replaced by `TBPM`, but an incomplete or
// impossible date gives way to the next date tag.
test.each([
  [{ duration: '12.5' }, { durationSeconds: 12.5 }],
  [{ duration: '0' }, {}],
  [{ duration: '90000' }, {}],
  [{ duration: '1e3' }, {}],
  [{ tags: { BPM: '120.5', TBPM: '90' } }, { bpm: 120.5 }],
  [{ tags: { bpm: 'fast', TBPM: '120' } }, {}],
  [{ tags: { TKEY: ' C#m ' } }, { musicalKey: 'C#m' }],
  [{ tags: { key: 'H' } }, {}],
  [{ tags: { TDRL: '2020', date: '20200229' } }, { releaseDate: '2020-02-29' }],
  [{ tags: { release_date: '2021-02-30', date: '1999-01-02T00:00' } }, { releaseDate: '1999-01-02' }],
  [{ tags: { CatalogNumber: ' SC 1 ' } }, { djCatalogNumber: 'SC 1' }],
  [{ tags: { catalognumber: 'a\u0007' } }, {}],
  [{ tags: { catalognumber: 'x'.repeat(101) } }, {}],
  [[], {}],
])('%j tells %j', (format, details) => {
  expect(readContainerMetadata({ format })).toEqual(details);
});

// Null says that there is no number, undefined that the data can't tell, as with two different
// numbers. `CatalogEvidence` keeps only the former as a finding, so `toBe` must tell them apart.
// Spaces stay here.
test.each([
  [{ format: {} }, null],
  [{ format: { tags: { bpm: '1' } } }, null],
  [{ format: { tags: { CATALOGNUMBER: ' SC 1', catalognumber: ' SC 1' } } }, ' SC 1'],
  [{ format: { tags: { CATALOGNUMBER: 'SC 1', catalognumber: 'SC 2' } } }, undefined],
  [{ format: { tags: { catalognumber: ' ' } } }, undefined],
  [{ format: { tags: [] } }, undefined],
  [null, undefined],
])('the catalog tag of %j is %j', (probed, tag) => {
  expect(readCatalogTag(probed)).toBe(tag);
});
