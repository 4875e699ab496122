/*
 * Checks which songs `GuestSongs` finds under the rules of host, show and room, how loosely words
 * match, and when a found list is kept. `library` holds state, settings and sources in one object
 * that is read again at each search, so a test assigns to `now` and asks the same instance once
 * more. Where `toBe` compares lists, it is the very same list that counts, not equal content.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../domain/settings/default-settings.ts';
import { createInitialState } from '../../../domain/show/initial-state.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import type { VersionSourceId } from '../../../domain/songs/version-source.ts';
import { GuestSongs } from './guest-songs.ts';

const song = (id: string, artist: string, title: string, more: Partial<LibraryVersion> = {}): LibraryVersion => ({
  id: `version-${id}`,
  artist,
  title,
  rating: 'clean',
  ...more,
});

/**
 * Three songs are open to guests: `will`, `rude` and `tube`. The others each have one reason to
 * stay out: removed, a blacklisted artist, or an unfit title, artist or id.
 */
const show: ShowState = {
  ...createInitialState('show', 'epoch'),
  versions: [
    song('will', 'Ida Lo', 'I Will'),
    song('gone', 'Ida Lo', 'Gone', { removedFromLibrary: true }),
    song('rude', 'Bo', 'Willing', { rating: 'explicit' }),
    song('blocked', 'Dee', 'I Will'),
    // Phones would refuse the page that one of these stands on.
    song('bell', 'Ida Lo', 'I Will\u0007'),
    song('blank', 'Ida Lo', ' '),
    song('long', 'Ida Lo'.repeat(100), 'I Will'),
    song('odd id', 'Ida Lo', 'I Will'),
    song('tube', 'Cem', 'Ida', { source: { provider: 'youtube', videoId: 'aaaaaaaaaaa' } }),
  ],
};
const SETTINGS = { ...DEFAULT_SETTINGS, artistBlacklist: ['Dee'] };

/** What guests find in the library as the test changes it. */
function library() {
  const now = { state: show, settings: SETTINGS, sources: ['local', 'youtube'] as readonly VersionSourceId[] };
  const access = { state: () => now.state, settings: () => now.settings };
  const songs = new GuestSongs(access, () => now.sources);
  const names = (query: string) => songs.find(query).map(({ id }) => id.replace('version-', ''));
  return { now, songs, names };
}

test('guests find the songs that the host, the show and the room let them have', () => {
  const { now, songs, names } = library();
  expect(names('')).toEqual(['will', 'rude', 'tube']);
  // Case, spaces and the order of words don't matter, but each word has to stand in artist or
  // title: `rude` has no "ida".
  expect(names(' WILL  ida ')).toEqual(['will']);
  expect(names('will')).toEqual(['will', 'rude']);
  now.state = { ...show, policy: { ...show.policy, ageRestricted: true } };
  expect(names('will')).toEqual(['will']);
  now.state = show;
  now.settings = { ...SETTINGS, sourceVisibility: { ...SETTINGS.sourceVisibility, youtube: false } };
  expect(names('ida')).toEqual(['will']);
  now.settings = SETTINGS;
  now.sources = ['youtube'];
  expect(names('ida')).toEqual(['tube']);
  // Without a query `part` walks the library itself, so it has to agree with `find`.
  expect(songs.part('', 0, 9)).toEqual(songs.find(''));
});

test.each([
  ['I Will', 'i will'],
  ['İstanbul', 'istanbul'],
  ['istanbul', 'İSTANBUL'],
  ['ÇIRAK', 'çirak'],
  ["Don't Go", 'don’t'],
  ['Déjà Vu', 'deja'],
])('%j is found by %j', (title, query) => {
  const { now, songs } = library();
  now.state = { ...show, versions: [song('one', '', title)] };
  expect(songs.find(query).length).toBe(1);
});

test('what was found stays until one of its songs changes', () => {
  const { now, songs, names } = library();
  const will = songs.find('will');
  // The empty result is remembered too, and has to be forgotten once a song with this word is
  // added.
  expect(names('tube')).toEqual([]);
  // The queue went on, and the settings were saved anew.
  now.state = { ...show, revision: 9 };
  // A new object with the same content must not count as new rules.
  now.settings = structuredClone(SETTINGS);
  expect(songs.find('will')).toBe(will);

  const added = [...show.versions, song('new', 'Cem', 'Tubes')];
  now.state = { ...show, versions: added };
  expect(songs.find('will')).toBe(will);
  expect(names('tube')).toEqual(['new']);

  const renamed = added.map((version) => (version.title === 'Willing' ? { ...version, title: 'Waiting' } : version));
  now.state = { ...show, versions: renamed };
  // The old title takes the song out of "will", the new one brings it into "waiting".
  expect([names('will'), names('waiting'), names('tube')]).toEqual([['will'], ['rude'], ['new']]);
  // Without the first song, all others move up by one place.
  now.state = { ...show, versions: renamed.slice(1) };
  expect(names('')).toEqual(['rude', 'tube', 'new']);
  now.state = { ...show, versions: renamed.slice(1, -1) };
  expect(names('tube')).toEqual([]);
  // Of `rude` and `tube`, an offset of 1 leaves `tube`, whose title is Ida.
  expect(songs.part('', 1, 1).map(({ title }) => title)).toEqual(['Ida']);
});
