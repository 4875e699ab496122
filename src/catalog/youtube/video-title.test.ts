/*
 * Tries the reading of video titles in three ways: what is cleaned away and how the rest is split,
 * how facts from YouTube correct the guess, and how long awkward titles take.
 */
import { expect, test } from 'vitest';
import { songInVideo } from './video-title.ts';

// Most rows pair a rule with its limit. "{HD}" alone doesn't say karaoke and stays, and where
// cleaning would leave no title, as in "(Karaoke) by Nobody", the whole text is kept. In the row
// with two "by", the last one parts title and artist.
test.each<[videoTitle: string, artist: string | null, title: string, channel?: string]>([
  ['The Lanterns - Umbrellas (Karaoke Version) | Sing Parlour', 'The Lanterns', 'Umbrellas', 'sing parlour'],
  ['Umbrellas by The Lanterns [Karaoke]', 'The Lanterns', 'Umbrellas'],
  ['Karaoke Version: The Lanterns – Umbrellas – Instrumental, HD', 'The Lanterns', 'Umbrellas'],
  [
    'Stand by Me in the style of Ben by the River karaoke with lyrics 4K',
    'the River',
    'Stand by Me in the style of Ben',
  ],
  ['Umbrellas {HD}', null, 'Umbrellas {HD}'],
  // Brackets that belong to the song end the cleaning.
  ['The Lanterns - Umbrellas | Karaoke | (Live)', null, 'The Lanterns - Umbrellas | Karaoke | (Live)'],
  ['三日月ラジオ部 - 傘 カラオケ (Karaoke)', '三日月ラジオ部', '傘 カラオケ'],
  ['(Karaoke) by Nobody', null, '(Karaoke) by Nobody'],
  ['Karaoke', null, 'Karaoke'],
])('%s is %s – %s', (videoTitle, artist, title, channel = 'Somebody') => {
  expect(songInVideo(videoTitle, null, undefined, channel)).toMatchObject({ artist, title });
});

test('what YouTube says of the song tells which part is the artist', () => {
  const title = 'Umbrellas - The Lanterns (Karaoke)';
  const guessed = { artist: 'The Lanterns', title: 'Umbrellas', metadataSource: 'video-title' };
  // Case is ignored when the parts are compared, but YouTube's spelling is the one that is kept.
  expect(songInVideo(title, 'the lanterns', null, '')).toEqual({ ...guessed, artist: 'the lanterns' });
  expect(songInVideo(title, null, 'UMBRELLAS', '')).toEqual({ ...guessed, title: 'UMBRELLAS' });
  expect(songInVideo(title, 'One', 'Two', '')).toEqual({
    artist: 'One',
    title: 'Two',
    metadataSource: 'youtube-metadata',
  });
});

test('no title takes long to read', () => {
  // Time of this thread's processor, in microseconds, so a busy machine doesn't fail the test. The
  // limit is one second for all the titles together.
  const start = process.threadCpuUsage();
  for (const part of ['karaoke ', ' - ', '( ', ') ', ' by ', 'hd,', '   ']) {
    songInVideo(part.repeat(500).slice(0, 500), null, null, part);
    // The "x" keeps patterns that must reach the end from matching, which is when they try the
    // most ways.
    songInVideo(`${part.repeat(500).slice(0, 499)}x`, null, null, part);
  }
  expect(process.threadCpuUsage(start).user).toBeLessThan(1_000_000);
});
