/*
 * Fixes how names are folded for comparison and how song keys, identities and the looser search
 * identity build on that. The exact text of a song key matters because it is stored: a change in
 * folding or in JSON form would no longer match older keys.
 */
import { expect, test } from 'vitest';
import { normalizeBlacklistIdentity, sameSong, songIdentity, songKey, songSearchIdentity } from './song-identity.ts';

// Plain text takes a shorter way through the folding than the rest, so spaces are tested in both
// kinds of text.
test.each([
  ['typographic apostrophes', 'Don’t ‘Stop’ Meʼ', "don't 'stop' me'"],
  ['typographic quotation marks', '“Heroes”', '"heroes"'],
  ['every dash', 'a‐b‑c‒d–e—f―g−h', 'a-b-c-d-e-f-g-h'],
  ['white space of any kind', '\u00a0 Two\t\n\u2003 Words\ufeff', 'two words'],
  ['doubled spaces in plain text', 'Two  Words', 'two words'],
  ['spaces around plain text', ' Two Words ', 'two words'],
  ['full-width letters', 'ＡＢＢＡ', 'abba'],
  ['a letter and its accent apart', 'Beyonce\u0301', 'beyonc\u00e9'],
  // There is one character for the small letter with its mark, none for the capital.
  ['marks that join only after lower-casing', 'J\u030c', '\u01f0'],
  ['a compatibility character with a space in it', 'a\u00a8', 'a \u0308'],
  ['a Greek sigma at the end', 'ΟΔΟΣ', 'οδος'],
  ['blank text', ' \u3000 ', ''],
])('the name key folds %s', (_, text, key) => {
  expect(normalizeBlacklistIdentity(text)).toBe(key);
  // Folding a key again must change nothing. This is why marks are joined once more after
  // lower-casing: J with a caron has a single character only as a small letter.
  expect(normalizeBlacklistIdentity(key)).toBe(key);
});

test('the song key is compact JSON, as histories have stored it', () => {
  // The curly quotation marks are straightened first and then escaped by JSON, and the backslash
  // is doubled.
  expect(songKey('  AC/DC ', 'Say “Hi\\”')).toBe('["ac/dc","say \\"hi\\\\\\""]');
  // JSON writes the lone surrogate and the control character as escapes. The line separator U+2028
  // counts as white space, so it has already become a space.
  expect(songKey('', 'Tarn\ud800\u0001\u2028é')).toBe('["","tarn\\ud800\\u0001 é"]');
});

test('a song without an artist has no identity', () => {
  expect(songIdentity({ artist: 'Ana', title: 'Up' })).toBe('["ana","up"]');
  expect(songIdentity({ artist: ' ', title: 'Up' })).toBeNull();
  expect(songIdentity({ artist: 'Ana', title: '\u00a0' })).toBeNull();
});

test('the identity follows a record whose title was corrected in place', () => {
  const song = { artist: 'Ana', title: 'Up' };
  expect(songIdentity(song)).toBe('["ana","up"]');
  // The same object is changed, so its remembered keys are found again. They hold the title "Up",
  // which no longer agrees, and are worked out anew.
  song.title = 'Down';
  expect(songIdentity(song)).toBe('["ana","down"]');
});

test('the search identity ignores punctuation', () => {
  // Both sides come down to the words "ana bo" and "up live".
  expect(songSearchIdentity('Ana/Bo', 'Up (Live!)')).toBe(songSearchIdentity('ana bo', 'UP - live'));
  // Nothing but punctuation leaves no words, and so no identity.
  expect(songSearchIdentity('Ana', '!?')).toBeNull();
  expect(songSearchIdentity(undefined, 'Up')).toBeNull();
});

// An equal id settles it, even with other names. Without an artist the identity is null, so equal
// titles under different ids aren't taken for one song.
test.each([
  [{ id: '1', artist: 'ANA', title: 'up' }, { id: '2', artist: 'Ana', title: 'Up' }, true],
  [{ id: '1', artist: '', title: 'Up' }, { id: '2', artist: '', title: 'Up' }, false],
  [{ id: '1', artist: '', title: 'Up' }, { id: '1', artist: 'Ana', title: 'Down' }, true],
  [{ id: '1', artist: 'Ana', title: 'Up' }, { id: '2', artist: 'Bo', title: 'Up' }, false],
])('%o and %o: the same song is %s', (left, right, same) => {
  expect(sameSong(left, right)).toBe(same);
});
