/*
 * Tests `Collections` against a real SQLite database in memory: the playlists of singers, imported
 * playlists, snapshots, refusals and the import of a playlist file. Most steps go through
 * `mutate`, with fixed singers and versions. The snapshot test writes with plain SQL instead, past
 * `Collections`, to show that what is remembered follows the tables themselves.
 */
import { DatabaseSync } from 'node:sqlite';
import { beforeEach, expect, test } from 'vitest';
import type { PlaylistAction } from '../../domain/library/collections.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { Collections } from './collections.ts';
import { addImportedPlaylistItems } from './imported-playlists.ts';
import { migrateShowSchema } from './migration.ts';

const singers = [{ id: 'ann', name: 'Ann' }];
const versions: readonly LibraryVersion[] = [
  { id: 'a', title: 'A', artist: '', rating: 'clean' },
  { id: 'b', title: 'B', artist: '', rating: 'clean' },
  { id: 'tube', title: 'C', artist: '', rating: 'clean', source: { provider: 'youtube', videoId: 'aaaaaaaaaaa' } },
];

let db: DatabaseSync;
let collections: Collections;

// Each test gets its own empty database with the full schema, so no playlist or song is carried
// from one to the next.
beforeEach(() => {
  db = new DatabaseSync(':memory:');
  migrateShowSchema(db);
  collections = new Collections(db, () => {});
});

const mutate = (action: PlaylistAction) => collections.mutate(action, singers, versions);
/**
 * An id with 36 characters after the prefix is accepted. The table of refusals below has
 * 'imported-custom-1', which is too short.
 */
const customId = `imported-custom-${'0'.repeat(36)}`;

test('a singer gets a playlist; a song is on it once, and stays known when it is taken off', () => {
  mutate({ type: 'create', id: 'mine', name: ' Mine ', singerId: 'ann' });
  mutate({ type: 'add', playlistId: 'mine', versionId: 'b' });
  mutate({ type: 'add', playlistId: 'mine', versionId: 'a' });
  // The second 'b' adds nothing and doesn't move the first: the order stays b, a.
  mutate({ type: 'add', playlistId: 'mine', versionId: 'b' });
  expect(collections.playlistForTransfer('mine')).toEqual({ name: 'Mine', versionIds: ['b', 'a'] });
  mutate({ type: 'remove', playlistId: 'mine', versionId: 'b' });
  // Taking off a song that is no longer there is no error.
  mutate({ type: 'remove', playlistId: 'mine', versionId: 'b' });
  // No playlist holds 'b' now, but `everPlaylistedVersionIds` below still lists it.
  expect(collections.containsRecording('b')).toBe(false);
  expect(collections.snapshot()).toMatchObject({
    playlists: [
      { id: 'kj-picks', name: 'KJ Picks', singerId: null },
      { id: 'mine', name: 'Mine', singerId: 'ann' },
    ],
    items: [{ playlistId: 'mine', versionId: 'a' }],
    everPlaylistedVersionIds: ['b', 'a'],
  });
});

test('imported songs are grouped by their folder until the host moves them', () => {
  // This folder and the next differ in case and in the closing backslash, yet count as one, named
  // 'Rock' after the first. '/media/rock' is another folder with a list of its own.
  addImportedPlaylistItems(db, ['a'], 'C:\\Songs\\Rock\\');
  addImportedPlaylistItems(db, ['b'], 'c:\\songs\\rock');
  addImportedPlaylistItems(db, ['tube'], '/media/rock');
  addImportedPlaylistItems(db, ['b'], '/media/rock');
  addImportedPlaylistItems(db, ['root'], '/');
  // Without a folder the song goes to 'imported-other', which is renamed 'Rest' below.
  addImportedPlaylistItems(db, ['loose'], null);
  mutate({ type: 'create-imported', id: customId, name: 'Best' });
  mutate({ type: 'rename-imported', playlistId: 'imported-other', name: 'Rest' });
  mutate({ type: 'move-imported', playlistId: customId, versionId: 'b' });
  const { playlists, items } = collections.snapshot().imported;
  const names = new Map(playlists.map(({ id, name }) => [id, name]));
  expect([...names.values()]).toEqual(['Rest', 'Rock', 'rock', 'Filesystem root', 'Best']);
  // 'b' came in from two folders but is listed once, under the playlist it was moved to, and keeps
  // its second place.
  expect(items.map(({ playlistId, versionId }) => [versionId, names.get(playlistId)])).toEqual([
    ['a', 'Rock'],
    ['b', 'Best'],
    ['tube', 'rock'],
    ['root', 'Filesystem root'],
    ['loose', 'Rest'],
  ]);
});

test('a later snapshot has what the tables hold, whoever wrote it, and the same objects where nothing changed', () => {
  const onPicks = (versionId: string) => ({ playlistId: 'kj-picks', versionId });
  const put = (versionId: string) =>
    db.prepare("INSERT INTO playlist_items (playlist_id, version_id) VALUES ('kj-picks', ?)").run(versionId);
  for (const id of ['a', 'b', 'c', 'd']) put(id);
  collections.snapshot();
  // The rollback brings the rows back, so a reader that took the deletion for real would now miss
  // all four songs.
  db.exec('BEGIN; DELETE FROM playlist_items; ROLLBACK');
  const first = collections.snapshot();
  expect(first.items).toEqual(['a', 'b', 'c', 'd'].map(onPicks));

  // The four songs have rows 1 to 4. Without 'd' the highest is 3, so 'e' gets 4, the number that
  // 'd' had. A reader that went by row numbers alone would still show 'd'.
  db.exec("DELETE FROM playlist_items WHERE version_id IN ('b', 'd'); UPDATE playlists SET name = 'Mine'");
  // It gets the place that the last one had.
  put('e');
  const second = collections.snapshot();
  expect(second.items).toEqual(['a', 'c', 'e'].map(onPicks));
  // `toBe` asks for the very same object: 'a' was not touched, so its entry is not built again.
  // The imported playlists below are even the same array.
  expect(second.items[0]).toBe(first.items[0]);
  expect(second.playlists).toMatchObject([{ name: 'Mine' }]);
  expect(second.everPlaylistedVersionIds).toEqual(['a', 'b', 'c', 'd', 'e']);
  expect(second.imported.playlists).toBe(first.imported.playlists);

  db.exec("DELETE FROM playlist_items WHERE version_id = 'a'");
  collections.snapshot();
  // In an empty table the numbers begin at 1 again, so 'z' gets 3, which was the row of 'c' in the
  // last snapshot.
  db.exec('DELETE FROM playlist_items');
  for (const id of ['x', 'y', 'z']) put(id);
  expect(collections.snapshot().items).toEqual(['x', 'y', 'z'].map(onPicks));

  // Replacing deletes the old row and inserts a new one with the next number, 4, so 'x' moves from
  // the first place to the last.
  db.exec("INSERT OR REPLACE INTO playlist_items (playlist_id, version_id) VALUES ('kj-picks', 'x')");
  expect(collections.snapshot().items).toEqual(['y', 'z', 'x'].map(onPicks));
});

test.each<readonly [unknown, string]>([
  [null, 'Invalid playlist action.'],
  [{ type: 'delete' }, 'Unknown playlist action: delete'],
  [{ type: 'create', id: 'kj-picks', name: 'Mine', singerId: 'ann' }, 'Choose a singer and a playlist name.'],
  [{ type: 'create', id: 'mine', name: ' ', singerId: 'ann' }, 'Choose a singer and a playlist name.'],
  [{ type: 'create', id: 'mine', name: 'Mine', singerId: 'bob' }, 'Choose a singer and a playlist name.'],
  [{ type: 'add', playlistId: 'gone', versionId: 'a' }, 'Playlist not found.'],
  [{ type: 'add', playlistId: 'kj-picks', versionId: 'gone' }, 'Song not found.'],
  [{ type: 'create-imported', id: 'imported-custom-1', name: 'Best' }, 'Choose a name for the imported playlist.'],
  [{ type: 'create-imported', id: customId, name: 'x'.repeat(101) }, 'Choose a name for the imported playlist.'],
  [{ type: 'rename-imported', playlistId: 'gone', name: '' }, 'Imported playlist not found.'],
  [{ type: 'move-imported', playlistId: 'imported-other', versionId: 'a' }, 'Imported song not found.'],
  [{ type: 'move-imported', playlistId: 'imported-other', versionId: 'tube' }, 'Imported song not found.'],
])('%j is refused: %s', (action, refusal) => {
  // With this, 'imported-other' exists and holds 'tube'. So the moves above fail because of the
  // song and not the playlist: 'a' was never imported, and 'tube' is on that list already.
  addImportedPlaylistItems(db, ['tube'], null);
  expect(() => collections.mutate(action, singers, versions)).toThrow(refusal);
});

test('the songs of a playlist file go to KJ Picks or to a new playlist of a singer', () => {
  const toSinger = { kind: 'singer', singerId: 'ann', name: 'Party' } as const;
  expect(collections.importMatches({ kind: 'kj' }, ['b', 'a'], singers, versions)).toEqual({
    playlistId: 'kj-picks',
    added: 2,
  });
  // Both songs are on KJ Picks by now, so nothing is added, and their new order is no error.
  expect(collections.importMatches({ kind: 'kj' }, ['a', 'b'], singers, versions).added).toBe(0);
  const { playlistId } = collections.importMatches(toSinger, ['a'], singers, versions);
  expect(collections.playlistForTransfer(playlistId)).toEqual({ name: 'Party', versionIds: ['a'] });
  // One unknown song, or one that is named twice, is enough for the import to be refused.
  for (const ids of [
    ['a', 'gone'],
    ['a', 'a'],
  ]) {
    expect(() => collections.importMatches({ kind: 'kj' }, ids, singers, versions)).toThrow(
      'The available songs changed. Preview the playlist again.',
    );
  }
});
