/*
 * Pins down how a path is read by templates and how a bare file name is split when no template
 * fits. The first table compares whole results, so an empty djCode or trackNumber that should have
 * been left out would fail it. The tests after it hold the limits on kept fields, on search steps
 * and on time. The last table calls the fallback directly.
 */
import { expect, test } from 'vitest';
import { metadataFromFilename, metadataFromPath } from './filename-metadata.ts';

// A path is ambiguous when two readings differ, not when two ways lead to the same one. "A - B -
// C" by "{Title} - {Artist}" can be A with "B - C" or "A - B" with C: the first is returned and
// the flag is set. "A  B" can be cut at either space, but both cuts trim to A and B.
test.each([
  {
    reads: 'a file name in any letter case',
    path: '/k/Artist X - Song Y.MP4',
    templates: ['{Artist} - {Title}.mp4'],
    result: { artist: 'Artist X', title: 'Song Y', matchedTemplate: '{Artist} - {Title}.mp4', ambiguous: false },
  },
  {
    reads: 'the last folders, also of a Windows path',
    path: 'C:\\karaoke\\\\ Artist X \\Song Y .mp4',
    templates: ['{Artist}/{Title}'],
    result: { artist: 'Artist X', title: 'Song Y', matchedTemplate: '{Artist}/{Title}', ambiguous: false },
  },
  {
    reads: 'past a template with more folders than the path',
    path: 'Song Y.mp4',
    templates: ['{Artist}/{Title}', '{Title}'],
    result: { artist: '', title: 'Song Y', matchedTemplate: '{Title}', ambiguous: false },
  },
  {
    reads: 'the first of two readings',
    path: 'A - B - C.mp4',
    templates: ['{Title} - {Artist}'],
    result: { artist: 'B - C', title: 'A', matchedTemplate: '{Title} - {Artist}', ambiguous: true },
  },
  {
    reads: 'the same from two templates as one reading',
    path: 'A - B.mp4',
    templates: ['{Artist} - {Title}', '{artist} -{name}'],
    result: { artist: 'A', title: 'B', matchedTemplate: '{Artist} - {Title}', ambiguous: false },
  },
  {
    reads: 'the same fields in another order as one reading',
    path: 'Sad - 90s/90s, Sad - B.mp4',
    templates: ['{Mood} - {Era}/{era}, {mood} - {Title}', '{ERA}, {MOOD} - {Title}'],
    result: {
      artist: '',
      title: 'B',
      metadataFields: [
        { name: 'Mood', value: 'Sad' },
        { name: 'Era', value: '90s' },
      ],
      matchedTemplate: '{Mood} - {Era}/{era}, {mood} - {Title}',
      ambiguous: false,
    },
  },
  {
    reads: 'another reading by a later template as a doubt',
    path: 'A - B.mp4',
    templates: ['{Artist} - {Title}', '{Title} - {Artist}'],
    result: { artist: 'A', title: 'B', matchedTemplate: '{Artist} - {Title}', ambiguous: true },
  },
  {
    reads: 'two ends that trim to the same text as one reading',
    path: 'A  B.mp4',
    templates: ['{Artist} {Title}'],
    result: { artist: 'A', title: 'B', matchedTemplate: '{Artist} {Title}', ambiguous: false },
  },
  {
    reads: 'codes and numbers',
    path: 'KV-07 - Song.mp4',
    templates: ['{DJ Code}-{Track Number} - {Title}'],
    result: {
      artist: '',
      title: 'Song',
      djCode: 'KV',
      trackNumber: '07',
      matchedTemplate: '{DJ Code}-{Track Number} - {Title}',
      ambiguous: false,
    },
  },
  {
    reads: 'no track number with a letter in it',
    path: 'A7 - Song.mp4',
    templates: ['{Track Number} - {Title}'],
    result: { artist: 'A7', title: 'Song', matchedTemplate: null, ambiguous: false },
  },
  {
    reads: 'an artist named twice when both agree',
    path: 'Ana - Up - ANA.mp4',
    templates: ['{Artist} - {Title} - {Artist}'],
    result: { artist: 'Ana', title: 'Up', matchedTemplate: '{Artist} - {Title} - {Artist}', ambiguous: false },
  },
  {
    reads: 'no artist named twice when they differ',
    path: 'Ana - Up - Bo.mp4',
    templates: ['{Artist} - {Title} - {Artist}'],
    result: { artist: 'Ana', title: 'Up - Bo', matchedTemplate: null, ambiguous: false },
  },
])('reads $reads', ({ path, templates, result }) => {
  // The rows whose matchedTemplate is null show this fallback at work: "Ana - Up - Bo" is cut at
  // its first " - " into Ana and "Up - Bo".
  expect(metadataFromPath(path, templates, 'artist-title')).toEqual(result);
});

test('more than 64 fields of its own must fit, but are not kept', () => {
  const names = Array.from({ length: 66 }, (_, index) => `{f${index}}`);
  const values = names.map((_, index) => `v${index}`);
  // The slash makes the template two components deep, so the path below needs a folder that holds
  // the values and a file name that holds the title.
  const template = `${names.join(',')}/{Title}`;
  const result = metadataFromPath(`${values.join(',')}/Up.mp4`, [template], 'filename');
  expect(result.metadataFields).toHaveLength(64);
  expect(result).toMatchObject({ title: 'Up', matchedTemplate: template });
  // Without v0 there are 65 values for 66 fields. The template must then fail, although the fields
  // past the 64th would not have been kept anyway.
  expect(metadataFromPath(`${values.slice(1).join(',')}/Up.mp4`, [template], 'filename').matchedTemplate).toBeNull();
});

test('the search ends after 4,096 steps and calls the path ambiguous', () => {
  // The start is one step, and so are the hyphen and the second field for each place where the title could end.
  const read = (hyphens: number) => metadataFromPath(`${'a-'.repeat(hyphens)}b`, ['{Title}-{Mood}!'], 'filename');
  // 1 + 2 × 2,047 = 4,095 steps: every place is tried, the "!" that the path lacks is never found,
  // and the answer is a certain no.
  expect(read(2047)).toMatchObject({ matchedTemplate: null, ambiguous: false });
  // 1 + 2 × 2,048 = 4,097 steps, one more than allowed. There is still no match, but as not every
  // way was tried, the path counts as ambiguous.
  expect(read(2048)).toMatchObject({ matchedTemplate: null, ambiguous: true });
});

test('a name made to be slow is read at once', () => {
  // Forty fields and a title can share out 2,000 hyphens in a vast number of ways, and the final
  // "!" makes each of them fail. Only the step limit ends such a search.
  const template = `${Array.from({ length: 40 }, (_, index) => `{f${index}}`).join('-')}-{Title}!`;
  // CPU time of this thread, not time on the clock, so that other work on the machine doesn't make
  // the test fail.
  const start = process.threadCpuUsage();
  // The list repeats the template 32 times and metadataFromPath goes through each entry, so the
  // time below covers 32 searches.
  expect(metadataFromPath('a-'.repeat(2000), Array(32).fill(template), 'filename').ambiguous).toBe(true);
  // In microseconds: two seconds.
  expect(process.threadCpuUsage(start).user).toBeLessThan(2_000_000);
});

// Only a hyphen with a space on both sides separates, and only the first one counts. The stem is
// trimmed before the search, so "Singer - " becomes "Singer -", which has no separator left and is
// a title as a whole.
test.each([
  ['Song - Singer', 'title-artist', 'Song', 'Singer'],
  [' Singer -  Song - Live ', 'artist-title', 'Song - Live', 'Singer'],
  ['Singer - Song', 'filename', 'Singer - Song', ''],
  ['Singer-Song', 'artist-title', 'Singer-Song', ''],
  ['Singer - ', 'artist-title', 'Singer -', ''],
  ['Song - ', 'title-artist', 'Song -', ''],
] as const)('without a template, %o as %s', (stem, format, title, artist) => {
  expect(metadataFromFilename(stem, format)).toEqual({ title, artist });
});
