/*
 * Pins down which records pass as streaming sources, which typed or pasted texts yield a video id,
 * and which origin a song version is attributed to. The three good records below are the base of
 * the tables: many rows spread one of them and change a single field, so that a wrong result
 * points to that field's rule.
 */
import { expect, test } from 'vitest';
import { validStreamingSource, youtubeIdentity } from './streaming-source.ts';
import { sourceForVersion, sourceIsVisible } from './version-source.ts';

const youtube = { provider: 'youtube', videoId: 'abc_DEF-123' } as const;
const karafun = { provider: 'karafun', catalog: 'community', songId: '123456789012' } as const;
const partytyme = { provider: 'partytyme', catalog: 'consumer', videoId: '7' } as const;

test.each([youtube, { ...youtube, brandSlug: '9_kings-' }, karafun, partytyme])('%o is a source', (source) => {
  expect(validStreamingSource(source)).toBe(true);
});

// Several rows sit just past a limit: 10 characters where a video id has 11, a brand of 201 where
// 200 are allowed, a number of 13 digits where 12 are.
test.each([
  null,
  [youtube],
  { ...youtube, videoId: 'abc_DEF-12' },
  { ...youtube, videoId: 'abc_DEF-123\n' },
  { ...youtube, brandSlug: '-kings' },
  { ...youtube, brandSlug: 'k'.repeat(201) },
  { ...youtube, title: 'Up' },
  { ...youtube, provider: 'elsewhere' },
  { videoId: youtube.videoId },
  { ...karafun, songId: '0123' },
  { ...karafun, songId: '1234567890123' },
  { ...karafun, songId: 123 },
  { ...karafun, catalog: 'consumer' },
  { ...partytyme, catalog: 'catalog' },
  { ...partytyme, songId: '7' },
])('%o is no source', (value) => {
  expect(validStreamingSource(value)).toBe(false);
});

test.each([
  ' abc_DEF-123 ',
  'https://www.youtube.com/watch?list=x&v=abc_DEF-123&t=3',
  'HTTPS://M.YouTube.com/watch?v=abc_DEF-123',
  'https://youtu.be/abc_DEF-123?si=x',
  'https://youtube.com/shorts/abc_DEF-123',
  'https://www.youtube.com/embed/abc_DEF-123/',
])('%s names a video', (text) => {
  expect(youtubeIdentity(text)).toBe('abc_DEF-123');
});

// The last link would name a video but for its length, which is over 2048 characters.
test.each([
  null,
  'abc_DEF-12',
  'http://youtu.be/abc_DEF-123',
  'https://youtu.be:8443/abc_DEF-123',
  'https://ana@youtu.be/abc_DEF-123',
  'https://youtu.be/x/abc_DEF-123',
  'https://www.youtube.com/watch?v=abc_DEF-123&v=abc_DEF-124',
  'https://www.youtube.com/live/abc_DEF-123',
  'https://youtube.com.example.org/watch?v=abc_DEF-123',
  `https://youtu.be/abc_DEF-123?${'x'.repeat(2048)}`,
])('%s names none', (text) => {
  expect(youtubeIdentity(text)).toBeNull();
});

// The rows show the precedence: karafun wins over a catalog track, while a brand or the discovery
// origin turns a youtube source into karaokenerds.
test.each([
  [{ source: karafun, catalogTrack: {} }, 'karafun'],
  [{ source: partytyme }, 'partytyme'],
  [{ catalogTrack: {} }, 'karaokenerds'],
  [{ source: { ...youtube, brandSlug: 'kings' } }, 'karaokenerds'],
  [{ source: youtube, discoveryOrigin: 'karaokenerds' }, 'karaokenerds'],
  [{ source: youtube }, 'youtube'],
  [{}, 'local'],
] as const)('%o comes from %s and hides with it', (version, source) => {
  expect(sourceForVersion(version)).toBe(source);
  expect(sourceIsVisible(version, { [source]: false })).toBe(false);
  // Only an explicit false hides a song; a missing switch leaves it visible.
  expect(sourceIsVisible(version, {})).toBe(true);
  expect(sourceIsVisible(version, undefined)).toBe(true);
});
