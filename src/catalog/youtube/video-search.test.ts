/*
 * Changes one thing at a time in a video, or in the host's wishes, and looks whether the video
 * still becomes a song. The unchanged VIDEO passes under the unchanged WANTED, so each refusal
 * comes from the change alone.
 */
import { expect, test } from 'vitest';
import { karaokeQuery, readVideoSearch, type WantedVideos } from './video-search.ts';

const CHANNEL = `UC${'a'.repeat(22)}`;
const VIDEO = {
  id: 'umbrellas17',
  title: 'The Lanterns - Umbrellas (Karaoke)',
  channel: 'Parlour Karaoke',
  channel_id: CHANNEL,
  uploader_id: '@Parlour',
  duration: 210,
  upload_date: '20260228',
};
const WANTED: WantedVideos = {
  youtubeApprovedChannels: [],
  youtubeBlockedChannels: [],
  youtubeSearchMode: 'karaoke-channels',
  songBlacklist: [],
  artistBlacklist: [],
};
/**
 * Null means that the answer as a whole was refused, an empty list that its video was.
 */
const found = (video: object, wanted: Partial<WantedVideos> = {}) =>
  readVideoSearch({ entries: [{ ...VIDEO, ...video }] }, { ...WANTED, ...wanted })?.songs ?? null;

test('a karaoke video becomes a song, once', () => {
  const song = {
    videoId: 'umbrellas17',
    title: 'Umbrellas',
    artist: 'The Lanterns',
    metadataSource: 'video-title',
    durationSeconds: 210,
    channelName: 'Parlour Karaoke',
    dateAdded: '2026-02-28',
  };
  // The repeated video and the null are examined, but add no song.
  expect(readVideoSearch({ entries: [VIDEO, VIDEO, null] }, WANTED)).toEqual({ songs: [song], examined: 3 });
  // One video above the limit refuses the answer, instead of cutting it to 20.
  expect(readVideoSearch({ entries: Array(21).fill(VIDEO) }, WANTED)).toBeNull();
  expect(readVideoSearch([VIDEO], WANTED)).toBeNull();
  // Without a date the timestamp decides; these seconds are midnight UTC at the start of that day.
  expect(found({ upload_date: null, timestamp: 1_772_236_800 })).toMatchObject([{ dateAdded: '2026-02-28' }]);
});

// The limits belong to the allowed range, so 45 passes and 44.9 doesn't. The underscore and the
// "é" are there because a plain \b in the pattern would judge both wrongly: it takes "_" for part
// of a word and "é" for its end. The channel "Parlour" has no karaoke in its name or handle, so
// only the host's approval lets it in. In the last row the blocked artist stands where the title
// was read.
test.each<[what: string, video: object, wanted: Partial<WantedVideos>, isFound: boolean]>([
  ['one of 45 seconds', { duration: 45 }, {}, true],
  ['a shorter one', { duration: 44.9 }, {}, false],
  ['a longer one than half an hour', { duration: 1800.5 }, {}, false],
  ['a live one', { live_status: 'post_live' }, {}, false],
  ['one for adults', { age_limit: 18 }, {}, false],
  ['one for members', { availability: 'subscriber_only' }, {}, false],
  ['a title with an underscore', { title: 'Umbrellas_karaoke_' }, {}, true],
  ['another word', { title: 'Umbrellas karaokes' }, {}, false],
  ['another word of another script', { title: 'Umbrellas karaokeé' }, {}, false],
  ['a channel that nobody knows', { channel: 'Parlour' }, {}, false],
  ['one that the host trusts', { channel: 'Parlour' }, { youtubeApprovedChannels: ['@parlour'] }, true],
  ['one that he doesn’t', {}, { youtubeSearchMode: 'approved-channels' }, false],
  [
    'one that he trusts and blocks',
    {},
    { youtubeApprovedChannels: [CHANNEL], youtubeBlockedChannels: ['@parlour'] },
    false,
  ],
  ['a song that he blocks', {}, { songBlacklist: [{ artist: 'the lanterns', title: 'umbrellas' }] }, false],
  ['one with its names the wrong way round', {}, { artistBlacklist: ['Umbrellas'] }, false],
])('%s', (_, video, wanted, isFound) => {
  expect(found(video, wanted)).toHaveLength(isFound ? 1 : 0);
});

test('YouTube is asked for karaoke', () => {
  expect(karaokeQuery('  the   lanterns ')).toBe('the lanterns karaoke');
  // The word is there already, in another case, and isn't added again.
  expect(karaokeQuery('Karaoke (lanterns)')).toBe('Karaoke (lanterns)');
});
