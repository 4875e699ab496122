import { expect, test } from 'vitest';
import type { CatalogTrack } from '../../../domain/library/online-songs.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { ConfirmedRecordings } from './confirmed-recordings.ts';
import { localCatalogNumber } from './local-catalog-number.ts';

const SONG: LibraryVersion = { id: 'own', artist: 'Lo', title: 'Moon', rating: 'clean' };
const fields = [{ name: 'Catalog Number', value: 'sf 7' }];

test.each<[what: string, version: Partial<LibraryVersion>, file: string, tag: string | null, number: string | null]>([
  ['the tag', {}, 'moon.mp4', ' sf_7 ', 'SF-7'],
  ['the file’s name', {}, 'SF 7 - Lo - Moon.mp4', null, 'SF-7'],
  ['the captured field', { metadataFields: fields }, 'moon.mp4', null, 'SF-7'],
  ['the DJ code', { djCode: 'SF-7' }, 'moon.mp4', null, 'SF-7'],
  ['DJ code and track', { djCode: 'SF', trackNumber: '7' }, 'moon.mp4', null, 'SF-7'],
  ['a track of another number', { djCode: 'SF-7', trackNumber: '8' }, 'moon.mp4', null, null],
  ['a tag that disagrees', {}, 'SF 8 - Lo - Moon.mp4', 'SF-7', null],
  ['a tag that is no number', { djCode: 'SF-7' }, 'moon.mp4', 'best of', null],
  ['a name that was read in two ways', { djCode: 'SF-7', metadataAmbiguous: true }, 'moon.mp4', null, null],
  ['nothing', {}, '1999 - Moon.mp4', null, null],
])('of an own file %s tells the number, or none', (_, version, file, catalogTag, number) => {
  expect(localCatalogNumber({ ...SONG, ...version }, `/songs/${file}`, { catalogTag })).toBe(number);
});

test('a video has the number that the last search gave it, for a quarter of an hour', () => {
  const confirmed = new ConfirmedRecordings();
  const track: CatalogTrack = { ...SONG, youtubeId: 'moon_video1', brand: null, catalogNumber: 'sf-7' };
  const remote: LibraryVersion = { ...SONG, source: { provider: 'youtube', videoId: 'moon_video1' } };
  const after = (tracks: readonly CatalogTrack[]) => {
    confirmed.remember('here', tracks, 0);
    return confirmed.numberOf('here', remote, 899_999);
  };
  expect(after([track])).toBe('SF-7');
  expect(after([])).toBe('SF-7');
  expect(confirmed.numberOf('here', remote, 900_000)).toBeNull();
  expect(confirmed.numberOf('elsewhere', remote, 0)).toBeNull();
  expect(confirmed.numberOf('here', { ...remote, title: 'Sun' }, 0)).toBeNull();
  expect(after([track, { ...track, catalogNumber: 'SF-8' }, track])).toBeNull();
  expect(after([track, { ...track, id: 2 }])).toBe('SF-7');
  expect(after([{ ...track, catalogNumber: undefined as never }])).toBeNull();
});
