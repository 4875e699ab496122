/*
 * Checks which songs of the library guests find, and that asking again gives the very same list.
 * One show holds songs that pass and songs that have to drop out for different reasons. Each row
 * of the table sets state, words, settings and offered sources, and names the IDs it expects in
 * the library's order.
 */
import { expect, test } from 'vitest';
import { DEFAULT_SETTINGS } from '../../../domain/settings/default-settings.ts';
import { createInitialState } from '../../../domain/show/initial-state.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { catalogVersions } from './catalog-versions.ts';

const song = (id: string, artist: string, title: string, more: Partial<LibraryVersion> = {}): LibraryVersion => ({
  id: `version-${id}`,
  artist,
  title,
  rating: 'clean',
  ...more,
});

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
/**
 * 'Willing' contains 'will', so in a search for that word only the policy can keep `rude` out.
 */
const ageRestricted = { ...show, policy: { ...show.policy, ageRestricted: true } };
const SETTINGS = { ...DEFAULT_SETTINGS, artistBlacklist: ['Dee'] };
const withoutYouTube = {
  ...SETTINGS,
  sourceVisibility: { ...DEFAULT_SETTINGS.sourceVisibility, youtube: false },
};

// The last three rows look for the same word with different sources. A result remembered by its
// words alone would come back wrong in the later ones.
test.each([
  ['everything that is allowed', show, '', SETTINGS, null, ['will', 'rude', 'tube']],
  ['each word, wherever it stands', show, ' WILL  ida ', SETTINGS, null, ['will']],
  ['what the policy leaves', ageRestricted, 'will', SETTINGS, null, ['will']],
  ['what the host’s sources leave', show, 'ida', withoutYouTube, null, ['will']],
  ['what the room offers', show, 'ida', SETTINGS, ['youtube'] as const, ['tube']],
  ['everything again', show, 'ida', SETTINGS, null, ['will', 'tube']],
])('guests find %s', (_, state, query, settings, sources, ids) => {
  const found = catalogVersions(state, query, settings, sources);
  expect(found.map(({ id }) => id.replace('version-', ''))).toEqual(ids);
  // The queue went on meanwhile, and the settings were saved anew.
  const later: ShowState = { ...state, revision: 9 };
  // `toBe` asks for the same object, not for equal contents. The cloned settings are a new object,
  // so the list has to be remembered by what the settings say and not by their identity.
  expect(catalogVersions(later, query, structuredClone(settings), sources)).toBe(found);
});
