/*
 * Holds the reader of subscriptions to one result for both formats, and to the exact sentence of
 * each refusal.
 */
import { expect, test } from 'vitest';
import { parseYouTubeSubscriptions } from './subscriptions.ts';

/**
 * Always 24 characters: id(1) is "UC", 21 times "a" and "1".
 */
const id = (number: number) => `UC${String(number).padStart(22, 'a')}`;

// Both texts have four rows that count: two channels, a handle and a repeated id, hence 2 ignored.
// The blank line of the table isn't counted.
test.each([
  [
    'a table',
    `\uFEFF\nChannel_ID,Title\r\n${id(1)},"Parlour, ""the"" one\nand only"\r\n\r\n@handle,x\n${id(2)}\n${id(1)},`,
  ],
  ['a list', JSON.stringify({ items: [{ snippet: { resourceId: { channelId: id(1) } } }, '@handle', id(2), id(2)] })],
])('%s of subscriptions becomes a list of channels', (_, text) => {
  expect(parseYouTubeSubscriptions(text)).toEqual({ channels: [id(1), id(2)], ignored: 2 });
});

// The limits are passed by just one: 21 commas make 22 fields, and 1001 ids are all different.
test.each([
  ['{"items": 1}', 'Use a subscriptions JSON array or items/subscriptions collection.'],
  ['[', 'The subscriptions JSON is invalid.'],
  ['Title\nParlour', 'Subscriptions CSV must include a Channel Id column from Google Takeout.'],
  [`Channel Id\n"${id(1)}" x`, 'Subscriptions CSV quoting is invalid.'],
  [`Channel Id\n"${id(1)}`, 'Subscriptions CSV quoting is incomplete.'],
  [`Channel Id${','.repeat(21)}`, 'Subscriptions CSV is too large.'],
  ['Channel Id\n@handle', 'No valid UC channel IDs were found in the subscriptions export.'],
  [JSON.stringify(Array.from({ length: 1001 }, (_, index) => id(index))), 'Import at most 1000 subscriptions at once.'],
])('%.30s is refused', (text, sentence) => {
  expect(() => parseYouTubeSubscriptions(text)).toThrow(sentence);
});
