/*
 * Covers three small parsers that answer unfit input with null: host annotations, missing song
 * requests and show policies. They differ in strictness. Annotations with an additional field are
 * refused, while requests and policies just drop it.
 */
import { expect, test } from 'vitest';
import { parseHostSongAnnotations } from './host-annotations.ts';
import { isMissingSongStatus, normalizeMissingRequest } from './missing-song.ts';
import { parseHostPolicy } from './policy.ts';

test('the first form of a tag wins, and notes keep their lines', () => {
  // Five tags become three. "duet" falls under "Duet", and the full-width "slow song" under "Slow
  // Song", whose no-break space and space fold into one. The accent typed apart is joined to its
  // letter.
  const tags = ['Duet', 'duet', ' Slow\u00a0 Song ', 'ｓｌｏｗ song', 'Cafe\u0301'];
  expect(parseHostSongAnnotations({ tags, notes: 'a\r\nb\rc\n\td' })).toEqual({
    tags: ['Duet', 'Slow Song', 'Caf\u00e9'],
    notes: 'a\nb\nc\n\td',
  });
});

// The first two rows miss a field and have one too many. The 33 tags are equal, which shows that
// the limit applies before they are merged. A form feed is refused in notes, although tabs and
// line breaks pass.
test.each([
  [{ tags: [] }],
  [{ tags: [], notes: '', rating: 5 }],
  [{ tags: 'Duet', notes: '' }],
  [{ tags: Array(33).fill('Duet'), notes: '' }],
  [{ tags: ['Duet, slow'], notes: '' }],
  [{ tags: [' '], notes: '' }],
  [{ tags: ['x'.repeat(81)], notes: '' }],
  [{ tags: ['a\tb'], notes: '' }],
  [{ tags: ['a\u0085b'], notes: '' }],
  [{ tags: ['a\ufffdb'], notes: '' }],
  [{ tags: [], notes: 'x'.repeat(3001) }],
  [{ tags: [], notes: 'page\fbreak' }],
  [{ tags: [], notes: 'a\u007fb' }],
])('host notes refused (%#)', (value) => {
  expect(parseHostSongAnnotations(value)).toBeNull();
});

test('a missing song needs a singer and a title within their lengths', () => {
  const request = { singer: ' Ana ', title: 'Up', artist: ' ' };
  // The blank artist becomes an empty one, and the additional field is gone.
  expect(normalizeMissingRequest({ ...request, more: 1 })).toEqual({ singer: 'Ana', title: 'Up', artist: '' });
  expect(normalizeMissingRequest({ ...request, singer: 'x'.repeat(101) })).toBeNull();
  expect(normalizeMissingRequest({ ...request, title: '  ' })).toBeNull();
  expect(normalizeMissingRequest({ ...request, artist: 'x'.repeat(201) })).toBeNull();
  // An absent artist isn't the same as a blank one: it is no text, so the request fails.
  expect(normalizeMissingRequest({ singer: 'Ana', title: 'Up' })).toBeNull();
  // "toString" would pass if the check looked up a property of an object instead of comparing with
  // the listed values.
  expect(['declined', 'Declined', 'toString'].map(isMissingSongStatus)).toEqual([true, false, false]);
});

test('a policy has its three fields and nothing else', () => {
  // The repeated id with its leading space comes back unchanged: ids are neither trimmed nor
  // merged.
  const policy = { ageRestricted: true, includeVersionIds: null, excludeVersionIds: [' a', ' a'] };
  expect(parseHostPolicy({ ...policy, more: 1 })).toEqual(policy);
  // An empty inclusion list must not turn into null, since the two are different values of a
  // policy.
  expect(parseHostPolicy({ ...policy, includeVersionIds: [] })).toEqual({ ...policy, includeVersionIds: [] });
});

// Only the inclusion list may be null, and it must be given even then. A blank id, one of 501
// characters and a list of 10,001 ids are each refused.
test.each([
  [{ ageRestricted: true, excludeVersionIds: [] }],
  [{ ageRestricted: 1, includeVersionIds: null, excludeVersionIds: [] }],
  [{ ageRestricted: true, includeVersionIds: null, excludeVersionIds: null }],
  [{ ageRestricted: true, includeVersionIds: [' '], excludeVersionIds: [] }],
  [{ ageRestricted: true, includeVersionIds: null, excludeVersionIds: ['x'.repeat(501)] }],
  [{ ageRestricted: true, includeVersionIds: null, excludeVersionIds: Array(10_001).fill('a') }],
])('policy refused (%#)', (value) => {
  expect(parseHostPolicy(value)).toBeNull();
});
