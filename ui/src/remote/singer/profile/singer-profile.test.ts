/*
 * Checks profile changes and the reading of stored profiles as pure functions, with no database.
 * Small builders make playlists, profiles and star changes with fixed ids, so whole results can be
 * compared. Single tests follow the starred playlist through its life; the tables then cover the
 * plain edits, the sentences of refusals and the stored records that must not be accepted.
 */
import { expect, test } from 'vitest';
import { applySingerProfileChange, type SingerProfileChange } from './change-profile.ts';
import {
  findStarredPlaylist,
  normalizeSingerProfile,
  type PlaylistRecording,
  type SingerPlaylist,
  type SingerProfile,
  starredPlaylistName,
} from './singer-profile.ts';

/**
 * Known by its room and id, as "room:the-show:version-1"; the video below shares its title but is
 * known by its recording key.
 */
const FOG: PlaylistRecording = { title: 'Fog', artist: 'Ida Pell', roomId: 'the-show', id: 'version-1' };
const VIDEO: PlaylistRecording = { title: 'Fog', artist: '', source: 'youtube', recordingKey: 'youtube:abcdefghijk' };

const playlist = (changes: Partial<SingerPlaylist> = {}): SingerPlaylist => ({
  id: 'playlist',
  name: 'Duets',
  recordings: [],
  ...changes,
});
const profile = (...playlists: readonly SingerPlaylist[]): SingerProfile => ({
  format: 1,
  displayName: 'Ann',
  email: '',
  playlists,
});
/**
 * The new playlist's id differs from the default id of the builder above, so a result shows
 * whether a playlist was made or adopted.
 */
const star = (recording: PlaylistRecording, selected = true): SingerProfileChange => ({
  type: 'set-starred',
  recording,
  selected,
  newPlaylistId: 'starred',
  displayName: 'Ann',
});
/**
 * Ids run from version-2 to version-301. Version-1 is left out, or starring it would count as a
 * repeat and never reach the limit.
 */
const manySongs = Array.from({ length: 300 }, (_, index) => ({ ...FOG, id: `version-${index + 2}` }));

test('the first star makes its playlist, and each song is in it once', () => {
  // Undefined is what a phone with no record yet reads.
  const once = applySingerProfileChange(undefined, star(FOG));
  const starred = { id: 'starred', name: "Ann's Starred Songs", recordings: [FOG], kind: 'starred' };
  expect(once).toEqual({ format: 1, displayName: 'Ann', email: '', playlists: [starred] });
  expect(applySingerProfileChange(once, star(FOG))).toEqual(once);
  // The same title does not make it the same song.
  const both = applySingerProfileChange(once, star(VIDEO));
  expect(findStarredPlaylist(both)?.recordings).toEqual([FOG, VIDEO]);
  expect(findStarredPlaylist(applySingerProfileChange(both, star(FOG, false)))?.recordings).toEqual([VIDEO]);
});

test('a playlist that has the name of the starred one becomes it', () => {
  // It has no kind, so only its name can match. It keeps its own id when it is adopted.
  const named = playlist({ name: "Ann's Starred Songs" });
  expect(applySingerProfileChange(profile(named), star(FOG)).playlists).toEqual([
    { ...named, recordings: [FOG], kind: 'starred' },
  ]);
  // Removing a star where there is none must not create an empty playlist.
  expect(applySingerProfileChange(undefined, star(FOG, false)).playlists).toEqual([]);
});

test('the starred playlist follows the name of its singer', () => {
  // The suffix takes 16 of the 100 characters, which leaves 84 for the name.
  expect(starredPlaylistName('a'.repeat(90))).toBe(`${'a'.repeat(84)}'s Starred Songs`);
  expect(starredPlaylistName(' ')).toBe('Starred Songs');
  const before = applySingerProfileChange(undefined, star(FOG));
  // The name is stored trimmed, and an email needs no dot after the @.
  const after = applySingerProfileChange(before, { type: 'identity', displayName: ' Bo ', email: 'bo@example' });
  expect(after).toMatchObject({ displayName: 'Bo', email: 'bo@example', playlists: [{ name: "Bo's Starred Songs" }] });
});

// Each change is applied to a profile with one empty playlist. Removing a key that is not in it
// leaves it as it was.
test.each<[SingerProfileChange, readonly SingerPlaylist[]]>([
  [
    { type: 'create-playlist', playlistId: 'new', name: ' Slow ', recording: FOG },
    [playlist(), { id: 'new', name: 'Slow', recordings: [FOG] }],
  ],
  [{ type: 'rename-playlist', playlistId: 'playlist', name: 'Slow' }, [playlist({ name: 'Slow' })]],
  [{ type: 'remove-playlist', playlistId: 'playlist' }, []],
  [{ type: 'add-recording', playlistId: 'playlist', recording: FOG }, [playlist({ recordings: [FOG] })]],
  [{ type: 'remove-recording', playlistId: 'playlist', key: 'youtube:abcdefghijk' }, [playlist()]],
])('$type', (change, playlists) => {
  expect(applySingerProfileChange(profile(playlist()), change).playlists).toEqual(playlists);
});

const starredPlaylist = playlist({ kind: 'starred' });
/**
 * Exactly at the limit: the profile can still be read, and only one more playlist is refused.
 */
const fifty = Array.from({ length: 50 }, (_, index) => playlist({ id: `playlist-${index}` }));

test.each<[string, readonly SingerPlaylist[], SingerProfileChange]>([
  ['This recording has no playlist identity.', [], star({ title: 'Fog', artist: '' })],
  ['Delete a playlist before creating your starred playlist.', fifty, star(FOG)],
  ['This playlist has reached its 300-song limit.', [{ ...starredPlaylist, recordings: manySongs }], star(FOG)],
  [
    'Your starred playlist follows your singer profile name.',
    [starredPlaylist],
    { type: 'rename-playlist', playlistId: 'playlist', name: 'Mine' },
  ],
  ['You can save up to 50 playlists on this device.', fifty, { type: 'create-playlist', playlistId: 'new', name: 'A' }],
  [
    'That playlist could not be created. Try again.',
    [playlist()],
    { type: 'create-playlist', playlistId: 'playlist', name: 'A' },
  ],
  ['Enter a playlist name of up to 100 characters.', [], { type: 'create-playlist', playlistId: 'new', name: ' ' }],
  ['This playlist is no longer available.', [], { type: 'remove-playlist', playlistId: 'gone' }],
  [
    'Enter a display name of up to 100 characters and a valid optional email.',
    [],
    { type: 'identity', displayName: 'Ann', email: 'nowhere' },
  ],
])('"%s"', (sentence, playlists, change) => {
  // The builder's profile is valid in each row, so the sentence comes from the change and not from
  // reading the record.
  expect(() => applySingerProfileChange(profile(...playlists), change)).toThrow(sentence);
});

// Each record breaks one rule only. The playlists have distinct ids, for instance, so that 51 of
// them fail by their number and two starred ones by their kind.
test.each<[string, unknown]>([
  ['of another format', { ...profile(), format: 2 }],
  ['with too many playlists', profile(...fifty, playlist())],
  ['with two starred playlists', profile(starredPlaylist, { ...starredPlaylist, id: 'other' })],
  ['with one song twice', profile(playlist({ recordings: [FOG, FOG] }))],
  ['with a song of an unknown source', profile(playlist({ recordings: [{ ...FOG, source: 'radio' as 'local' }] }))],
])('a stored profile %s is never taken for another', (_, stored) => {
  // A change must fail just as a plain read does, or its result would be written over the record.
  for (const read of [() => normalizeSingerProfile(stored), () => applySingerProfileChange(stored, star(FOG))]) {
    expect(read).toThrow('Saved singer data could not be read. It has been preserved.');
  }
});
