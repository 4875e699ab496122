/*
 * Exercises buildSearchResults and, in the last test, buildLibraryResults with small made-up
 * songs. Helpers build versions, finds and catalog tracks with plain defaults, so a test spells
 * out only what matters to it. The checks lean on ids in order, because which row survives and
 * where it stands is what the merge decides.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SOURCE_VISIBILITY } from '../settings/default-settings.ts';
import type { LibraryVersion } from '../songs/library-version.ts';
import { KNOWN_REISSUES } from './known-reissues.ts';
import { buildLibraryResults } from './library-results.ts';
import { buildSearchResults, type MergeOptions } from './merge-results.ts';
import type { CatalogVideo, KaraFunSong, YouTubeSong } from './online-songs.ts';
import { resultIdentity } from './result-row.ts';

const version = (id: string, title: string, artist: string, rest: Partial<LibraryVersion> = {}): LibraryVersion => ({
  id,
  title,
  artist,
  rating: 'clean',
  ...rest,
});
const youtube = (videoId: string, brandSlug?: string) => ({
  source: { provider: 'youtube', videoId, ...(brandSlug && { brandSlug }) } as const,
});
const karafun = (songId: string) => ({ source: { provider: 'karafun', catalog: 'catalog', songId } as const });

const merge = (versions: readonly LibraryVersion[], options: Partial<MergeOptions> = {}) =>
  buildSearchResults(versions, {
    karaFunConnected: false,
    partyTymeConnected: false,
    sourceVisibility: DEFAULT_SOURCE_VISIBILITY,
    ...options,
  });
const idsOf = (rows: readonly { readonly id: string }[]) => rows.map(({ id }) => id);

/**
 * Punctuation, case and the double space differ from the "fog" and "ida pell" used below, so a
 * match shows that such differences don't count.
 */
const FOG = version('fog', 'Fog!', 'Ida  Pell');
/**
 * The default metadata source, "youtube-metadata", is replaced by "video-title" where title and
 * artist are meant to be swapped.
 */
const find = (videoId: string, title: string, artist: string, rest: Partial<YouTubeSong> = {}): YouTubeSong => ({
  videoId,
  title,
  artist,
  durationSeconds: 200,
  channelName: 'Oddkey Sings',
  metadataSource: 'youtube-metadata',
  ...rest,
});
const onYouTube = (...songs: readonly YouTubeSong[]): Partial<MergeOptions> => ({
  youtube: { status: 'ok', searchId: 'search', songs, message: '' },
});

test('songs come first, then saved videos, then what YouTube has just found', () => {
  const rows = merge([version('video', 'Rain', 'Mo', youtube('v1')), FOG], onYouTube(find('v2', 'Sun', 'Mo')));
  // The saved video is passed in first and still comes after the local song, since videos are
  // gathered in a list of their own that is put last.
  expect(idsOf(rows)).toEqual(['fog', 'video', 'youtube-search:v2']);
  expect(rows[2]).toMatchObject({ persisted: false, receipt: { kind: 'youtube', searchId: 'search', videoId: 'v2' } });
});

// The columns are the saved versions, what YouTube has found and the ids that stay. In the fourth
// row the titles differ, and the shared video id alone makes the two one recording.
test.each<[string, readonly LibraryVersion[], readonly YouTubeSong[], readonly string[]]>([
  ['a saved video of a local song', [FOG, version('video', 'fog', 'ida pell', youtube('v1'))], [], ['fog']],
  ['a found video of a local song', [FOG], [find('v1', 'FOG', 'Ida Pell')], ['fog']],
  ['one of a saved video', [version('v', 'Fog', 'Ida Pell', youtube('v1'))], [find('v2', 'Fog', 'Ida Pell')], ['v']],
  ['the same video', [version('v', 'Mist', 'Mo', youtube('v1'))], [find('v1', 'Fog', 'Ida Pell')], ['v']],
  [
    'one whose title was read the wrong way round',
    [FOG],
    [find('v1', 'Ida Pell', 'Fog', { metadataSource: 'video-title' })],
    ['fog'],
  ],
])('left out: %s', (_what, versions, songs, expected) => {
  expect(idsOf(merge(versions, onYouTube(...songs)))).toEqual(expected);
});

test('what is found is the library’s own also when that goes by another name', () => {
  const mist = version('mist', 'Mist', 'Mo', youtube('v1'));
  const savedRecordings = new Map([[resultIdentity(mist), mist]]);
  // The library list is empty, so "mist" can only come in through the find, which adds its 200
  // seconds but not its title.
  const [row] = merge([], { ...onYouTube(find('v1', 'Fog', 'Ida Pell')), savedRecordings });
  expect(row).toMatchObject({ id: 'mist', title: 'Mist', persisted: true, durationSeconds: 200 });
});

test('songs without an artist are like no other', () => {
  const rows = merge([version('local', 'Fog', ''), version('video', 'Fog', '', youtube('v1'))], {
    ...onYouTube(find('v2', 'Fog', '')),
  });
  // Equal titles alone aren't enough: an empty artist on both sides must not count as the same
  // artist.
  expect(idsOf(rows)).toEqual(['local', 'video', 'youtube-search:v2']);
});

test('a provider’s songs need its account; those of the library know more by what it finds', () => {
  const saved = version('saved', 'Kettle Song', 'Oona', karafun('7'));
  const song: KaraFunSong = {
    catalog: 'catalog',
    songId: '7',
    title: 'Kettle',
    artist: 'Oona',
    durationSeconds: 178,
    explicit: true,
    bpm: 96,
    isDuet: true,
  };
  const karaFun = { status: 'ok', searchId: 'search', songs: [song, { ...song, songId: '8' }] } as const;
  // Without a connected account neither the saved song nor the finds are listed, although the
  // search itself went well.
  expect(idsOf(merge([saved], { karaFun }))).toEqual([]);
  const rows = merge([saved], { karaFun, karaFunConnected: true });
  expect(idsOf(rows)).toEqual(['saved', 'karafun-search:catalog:8']);
  // The find fills in length, tempo and duet, while the title and rating of the saved song stay,
  // even though the find is explicit.
  expect(rows[0]).toMatchObject({ title: 'Kettle Song', durationSeconds: 178, bpm: 96, isDuet: true, rating: 'clean' });
  expect(rows[1]).toMatchObject({ rating: 'explicit', receipt: { kind: 'karafun', songId: '8' } });
  // A saved song that another condition leaves out doesn't come back as a find.
  const matches = ({ persisted }: { readonly persisted: boolean }) => !persisted;
  // Song 7 is noted in `onKaraFun` before `matches` refuses its saved row, and that note keeps the
  // find with the same identity out.
  expect(idsOf(merge([saved], { karaFun, karaFunConnected: true, matches }))).toEqual(['karafun-search:catalog:8']);
});

test('hidden sources and those that the host filters out are not listed', () => {
  const versions = [
    FOG,
    version('video', 'Rain', 'Mo', youtube('v1')),
    version('kn', 'Sun', 'Mo', youtube('v2', 'odk')),
  ];
  const sourceVisibility = { ...DEFAULT_SOURCE_VISIBILITY, youtube: false };
  // The brand slug "odk" gives "kn" a source other than plain YouTube, so hiding YouTube leaves it
  // listed.
  expect(idsOf(merge(versions, { sourceVisibility }))).toEqual(['fog', 'kn']);
  expect(idsOf(merge(versions, { sourceFilters: ['youtube', 'karaokenerds'] }))).toEqual(['kn', 'video']);
});

test('an older edition is hidden while a newer one can be played', () => {
  const [reissue] = KNOWN_REISSUES;
  if (!reissue) throw new Error('No reissue is known.');
  const { artist, title, catalogNumbers } = reissue;
  // The duet has the same words, and below the same catalog number as the older edition, but it
  // must not be hidden along with that one.
  const versions = [
    ...catalogNumbers.map((number) => version(number, title, artist)),
    version('duet', title, artist, { isDuet: true }),
  ];
  const filenames = Object.fromEntries(
    [...catalogNumbers, 'duet'].map((id) => [
      id,
      `${id === 'duet' ? catalogNumbers[0] : id} - ${artist} - ${title}.mp4`,
    ]),
  );
  const [older = '', newer = ''] = catalogNumbers;
  expect(idsOf(merge(versions, { filenames }))).toEqual([newer, 'duet']);
  // With the file of the newer edition missing, the older one is back and the newer one stays
  // listed as well.
  expect(idsOf(merge(versions, { filenames, missingMedia: new Set([newer]) }))).toEqual([older, newer, 'duet']);
});

const track = (youtubeId: string, title: string, rest: Partial<CatalogVideo> = {}): CatalogVideo => ({
  id: youtubeId,
  youtubeId,
  title,
  artist: 'Mo',
  brand: null,
  ...rest,
});
const OPEN = { ageRestricted: false, includeVersionIds: null, excludeVersionIds: [] };

test('recordings of the community catalog are listed once, as the library’s own when it has them', () => {
  const owned = version('owned', 'Rain', 'Mo', youtube('aaaaaaaaaaa'));
  const hidden = version('hidden', 'Sun', 'Mo', youtube('bbbbbbbbbbb'));
  // The last two can't be listed: one id is no YouTube id, the other title is blank. Of the two
  // tracks with the id "ccccccccccc" the first counts.
  const tracks = [
    track('aaaaaaaaaaa', 'Rain (live)', {
      brandSlug: 'sunfly',
      brandCode: 'SF',
      catalogNumber: 'sf-12',
      dateAdded: '20250301',
    }),
    track('bbbbbbbbbbb', 'Sun'),
    track('ccccccccccc', 'Wind', { brandSlug: 'oddkey', brandName: 'Oddkey' }),
    track('ccccccccccc', 'Wind again'),
    track('short', 'Hail'),
    track('ddddddddddd', ' '),
  ];
  // The query "zzz" matches no song, so "owned" gets in through its catalog track alone. "hidden"
  // is among the versions but not the allowed ones, which keeps its video out altogether.
  const list = (policy = OPEN, sort: 'import-oldest' | 'import-newest' = 'import-oldest') =>
    buildLibraryResults({ versions: [owned, hidden], policy }, 'zzz', {}, sort, 'all', tracks, [owned]);
  const [first, second, ...rest] = list();
  expect(first).toEqual({ ...owned, catalogNumber: 'SF-12', catalogBrandCode: 'SF', dateAdded: '2025-03-01' });
  expect(second).toMatchObject({
    id: 'catalog:youtube:ccccccccccc',
    title: 'Wind',
    rating: 'unrated',
    catalogTrack: { youtubeId: 'ccccccccccc' },
  });
  expect(rest).toEqual([]);
  expect(idsOf(list(OPEN, 'import-newest'))).toEqual(['catalog:youtube:ccccccccccc', 'owned']);
  // A show for children lists only what the host has rated.
  expect(idsOf(list({ ...OPEN, ageRestricted: true }))).toEqual(['owned']);
});
