/*
 * Checks the keys that name a recording, and the parsers for rating requests and ratings that use
 * such keys. Each key made from a source or a fingerprint is handed back to the two key checks, so
 * the builder and the patterns can't drift apart unnoticed.
 */
import { expect, test } from 'vitest';
import type { StreamingSource } from './library-version.ts';
import { isLocalRecordingKey, isRecordingKey, recordingKeyFor } from './recording-key.ts';
import { parseRecordingKeys, parseSongRating } from './song-rating.ts';

const fingerprint = 'a'.repeat(64);

// A streaming source decides alone: with the song id "012", refused for its leading zero, the
// valid fingerprint isn't used instead. The brand slug leaves no trace in the key. A fingerprint
// in capitals is refused, not lowered.
test.each<readonly [StreamingSource | undefined, string | null, string | null]>([
  [{ provider: 'youtube', videoId: 'aaaaaaaaaaa', brandSlug: 'x' }, null, 'youtube:aaaaaaaaaaa'],
  [{ provider: 'karafun', catalog: 'community', songId: '12' }, null, 'karafun:community:12'],
  [{ provider: 'partytyme', catalog: 'consumer', videoId: '12' }, fingerprint, 'partytyme:consumer:12'],
  [{ provider: 'karafun', catalog: 'catalog', songId: '012' }, fingerprint, null],
  [undefined, fingerprint, `sha256:${fingerprint}`],
  [undefined, fingerprint.toUpperCase(), null],
  [undefined, null, null],
])('%j with the fingerprint %s has the key %s', (source, file, key) => {
  expect(recordingKeyFor(source, file)).toBe(key);
  expect(isRecordingKey(key)).toBe(key !== null);
  expect(isLocalRecordingKey(key)).toBe(source === undefined && key !== null);
});

test('ratings are asked for up to 100 distinct recordings', () => {
  // Counts from 1, as an id of 0 would be no valid key. All 101 are well formed, so only their
  // number is at fault.
  const keys = Array.from({ length: 101 }, (_, index) => `karafun:catalog:${index + 1}`);
  expect(parseRecordingKeys(keys.slice(0, 100))).toHaveLength(100);
  // In turn: one key too many, a malformed key, and the same key twice.
  for (const invalid of [keys, ['youtube:short'], [keys[0], keys[0]]]) {
    expect(() => parseRecordingKeys(invalid)).toThrow('Choose up to 100 distinct recordings for ratings.');
  }
});

// The refused rows are a vote of one's own with a count of 0, a count without an average, an
// average of 11, and a vote that isn't whole.
test.each([
  [{ average: 7.5, count: 2, ownVote: null }, true],
  [{ average: null, count: 0, ownVote: null }, true],
  [{ average: null, count: 0, ownVote: 7 }, false],
  [{ average: null, count: 1, ownVote: null }, false],
  [{ average: 11, count: 1, ownVote: null }, false],
  [{ average: 7, count: 1, ownVote: 7.5 }, false],
])('the rating %j is valid: %s', (rating, isValid) => {
  const value = { recordingKey: 'youtube:aaaaaaaaaaa', ...rating };
  // The additional field doesn't spoil a valid rating, but is left out of the result.
  expect(parseSongRating({ ...value, more: true })).toEqual(isValid ? value : null);
});
