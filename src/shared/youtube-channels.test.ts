/*
 * Checks that the accepted spellings of a channel are reduced to one form, that near misses give
 * null, and that a list refuses too many, unreadable or repeated entries.
 */
import { expect, test } from 'vitest';
import { normalizeYouTubeChannel, parseYouTubeChannels } from './youtube-channels.ts';

/**
 * UC and exactly 22 more characters, in mixed case: ids keep their case, while handles are
 * lowered.
 */
const ID = 'UCabcdefghijKLMNOPQRS_-9';

test.each([
  [` ${ID} `, ID],
  ['@Sing.King', '@sing.king'],
  ['＠SingKing', '@singking'],
  ['@Ñandú·Ω', '@ñandú·ω'],
  [`https://www.youtube.com/channel/${ID}/videos/`, ID],
  [`https://m.youtube.com/channel/@King`, '@king'],
  ['https://YouTube.com/@%C3%91and%C3%BA/shorts', '@ñandú'],
])('%s is the channel %s', (value, channel) => {
  expect(normalizeYouTubeChannel(value)).toBe(channel);
});

// The newline counts although trimming would remove it, and the usual port counts although a
// parsed address no longer shows it. 31 letters are one more than a handle may have.
test.each([
  7,
  'Sing King',
  ID.toLowerCase(),
  `@${'a'.repeat(31)}`,
  '@king\n',
  `http://www.youtube.com/channel/${ID}`,
  `https://www.youtube.com:443/channel/${ID}`,
  `https://ana@www.youtube.com/channel/${ID}`,
  `https://www.youtube.com/channel/${ID}?x=1`,
  `https://www.youtube.com/channel/${ID}#x`,
  `https://www.youtube.com/channel%2f${ID}`,
  `https://www.youtube.com/channel/${ID}/about`,
  'https://www.youtube.com/@%E0%A4%A',
  'https://www.youtube.com/user/king',
  'https://example.org/@king',
])('%s is no channel', (value) => {
  expect(normalizeYouTubeChannel(value)).toBeNull();
});

test('a list holds each channel once', () => {
  expect(parseYouTubeChannels(['@King', ID])).toEqual(['@king', ID]);
  expect(() => parseYouTubeChannels(['@King', 'https://youtube.com/@king'])).toThrow(
    'Duplicate YouTube channel ID or @handle.',
  );
  expect(() => parseYouTubeChannels(['@King', 'King'])).toThrow('Invalid YouTube channel: use a UC channel ID');
  // The null entries are invalid too, so this message shows that the length is checked first.
  expect(() => parseYouTubeChannels(Array(1001).fill(null))).toThrow(
    'Use an array of at most 1000 YouTube channel IDs or @handles.',
  );
});
