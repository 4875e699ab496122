/*
 * Tests the store against real SQLite files: what it writes together, how little it writes, and
 * how it behaves when writing fails. Most tests open a store over a connection that they hold
 * themselves, which lets them limit the file, alter tables or make a statement fail underneath it.
 * What must have reached the disk is read back through a second store or connection. Further tests
 * cover the song history, library files, ratings, missing songs, playback positions and the queue
 * that guests share with the host.
 */
import { mkdtempDisposableSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { largeShow } from '../../../test/fixtures/large-show.ts';
import type { PerformanceHistoryEntry } from '../../domain/library/collections.ts';
import { createInitialState } from '../../domain/show/initial-state.ts';
import type { QueueRequest, ShowState } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import { migrateShowSchema } from './migration.ts';
import { SHOW_SCHEMA_VERSION } from './schema.ts';
import { inspectShowUpgrade } from './schema-check.ts';
import { type GuestQueueStore, Store } from './store.ts';

const RECOVERY = 'Show authority needs recovery. Restart the application before making further changes.';
const empty = createInitialState('show', 'epoch');

/**
 * Hands out the connection beside the store, so that a test can interfere below it. The schema is
 * brought up to date before the store gets to see the database.
 */
function openStore() {
  const folder = mkdtempDisposableSync(join(tmpdir(), 'store-'));
  const filename = join(folder.path, 'show.sqlite');
  const db = new DatabaseSync(filename);
  migrateShowSchema(db);
  const store = new Store(db);
  return {
    store,
    db,
    filename,
    // The store closes first, because some systems refuse to delete a file that is still open.
    [Symbol.dispose]() {
      store.close();
      folder.remove();
    },
  };
}

/**
 * Each version gets an accepted request, so saving such a show also enters its songs in the
 * history of queued songs.
 */
function showWith(...versions: readonly LibraryVersion[]): ShowState {
  const requests = versions.map(({ id }): QueueRequest => {
    return { id: `request of ${id}`, singerId: null, versionId: id, status: 'accepted', round: 1, order: 1 };
  });
  return { ...empty, versions, requests };
}

function song(id: string, artist = 'The Lanterns', title = id): LibraryVersion {
  return { id, title, artist, rating: 'clean' };
}

/**
 * The digit repeated 64 times has the length of a SHA-256 fingerprint, and equal digits stand for
 * files with equal content.
 */
function media(id: string, digit: string) {
  return { id, path: `/songs/${id}.mp4`, fingerprint: digit.repeat(64) };
}

const performance: PerformanceHistoryEntry = {
  generationId: 'first',
  singerId: null,
  singer: '',
  versionId: 'a',
  title: 'A',
  artist: '',
  outcome: 'completed',
  at: '2026-01-01T00:00:00.000Z',
};

test('a save writes the show, its media and its history together or not at all', () => {
  using opened = openStore();
  const { store, filename } = opened;
  expect(store.load()).toBeNull();
  store.save(empty, [media('a', 'a')], performance);
  // A singer's name without a singer id is what makes this entry invalid. Its new generation id
  // keeps it from being taken for the one saved before.
  const invalid = { ...performance, generationId: 'second', singer: 'Ann' };
  expect(() => store.save(showWith(song('b')), [media('b', 'b')], invalid)).toThrow('Invalid performance history.');
  expect(store.load()).toEqual(empty);
  store.save({ ...empty, revision: 2 });

  // A second store knows nothing that the first holds in memory, so it shows what is in the file.
  // Show, media and song history must all lack what came with the refused entry.
  const again = new Store(filename);
  expect(again.load()).toEqual({ ...empty, revision: 2 });
  expect(again.mediaLocations()).toEqual([{ id: 'a', path: '/songs/a.mp4' }]);
  expect(again.songSeenBefore(song('b'))).toBe(false);
  expect(again.collections.snapshot().history).toEqual([performance]);
  again.close();
});

test('a song’s file that is saved again keeps what other columns say of it', () => {
  using opened = openStore();
  const { store, db } = opened;
  store.save(empty, [{ ...media('a', 'a'), sourcePath: '/disc/a.cdg' }]);
  // Replacing a row by deleting and inserting it would set these columns back to their default.
  // That the notes survive shows that the rows are updated in place.
  for (const table of ['media', 'library_media_origins']) db.exec(`ALTER TABLE ${table} ADD COLUMN note DEFAULT ''`);
  db.exec("UPDATE media SET note = 'loud'; UPDATE library_media_origins SET note = 'lent'");
  store.save(empty, [{ ...media('a', 'b'), sourcePath: '/disc/b.cdg' }]);
  expect(db.prepare('SELECT fingerprint, note FROM media').all()).toEqual([
    { fingerprint: 'b'.repeat(64), note: 'loud' },
  ]);
  expect(db.prepare('SELECT source_path, note FROM library_media_origins').all()).toEqual([
    { source_path: '/disc/b.cdg', note: 'lent' },
  ]);
});

test('a command in a large show writes only the pages that it changes', () => {
  using opened = openStore();
  const { store, db } = opened;
  const pagesInLog = () => Number(db.prepare('PRAGMA wal_checkpoint').get()?.log);
  let state = largeShow();
  store.save(state);
  // The first save has to write the whole show; this also proves that the count works, without
  // which the small bounds below would mean little.
  expect(pagesInLog()).toBeGreaterThan(4000);
  // Each change is made from the first state but touches another list, so applying them one after
  // the other undoes none. The new title has 3,000 characters and stands near the front of the
  // library, where moving all that follows would cost far more than 30 pages.
  const changes: readonly Partial<ShowState>[] = [
    { singers: [...state.singers, { id: 'late', name: 'Ann' }] },
    { versions: state.versions.with(9, song('renamed', 'Ida Quill', 'Longer'.repeat(500))) },
    { requests: [...state.requests, ...showWith(song('renamed')).requests] },
  ];
  for (const change of changes) {
    state = { ...state, ...change, revision: state.revision + 1 };
    store.save(state);
    expect(pagesInLog()).toBeLessThan(30);
  }
});

test('a full disk fails one command, and the next works when there is space again', () => {
  using opened = openStore();
  const { store, db } = opened;
  store.save(empty);
  // SQLite doesn't go below the present size of the file, so the limit becomes just that and any
  // save that needs another page fails as on a full disk.
  db.exec('PRAGMA max_page_count = 1');
  const large = showWith(...Array.from({ length: 5000 }, (_, index) => song(`song ${index}`)));
  expect(() => store.save(large)).toThrow('database or disk is full');
  expect(store.load()).toEqual(empty);
  db.exec('PRAGMA max_page_count = 1000000');
  store.save(large);
  // Reads through another connection, so the large show must be committed and not merely
  // remembered by the store.
  using reader = new DatabaseSync(opened.filename);
  expect(reader.prepare('SELECT value FROM show_state').get()?.value).toContain('song 4999');
});

test('a rollback that fails ends all changes until the next start', () => {
  using opened = openStore();
  const { store, db } = opened;
  store.save(empty);
  const exec = db.exec.bind(db);
  // Lets every statement through but the rollback, so the store is left in a transaction that it
  // can't end.
  db.exec = (sql) => {
    if (sql === 'ROLLBACK') throw new Error('disk I/O error');
    exec(sql);
  };
  // The entry without a time is refused, which is what makes the store try to roll back.
  expect(() => store.save(empty, [], { ...performance, at: '' })).toThrow(RECOVERY);
  // Ends the transaction by hand through the original function. The next save therefore fails
  // because the store refuses it, not because a transaction is still open.
  exec('ROLLBACK');
  expect(() => store.save(empty)).toThrow(RECOVERY);
  expect(store.load()).toEqual(empty);
});

test('songs that were queued once are known by artist and title', () => {
  using opened = openStore();
  const { store } = opened;
  store.save(showWith(song('1', 'Ida Quill', 'Neon'), song('2', '', 'Paper Moon')));
  const seen = (artist: string, title: string) => store.songSeenBefore({ artist, title });
  // Case and repeated spaces make no difference to an identity.
  expect(seen('IDA  QUILL', 'neon')).toBe(true);
  expect(seen('Ida Quill', 'Tonight')).toBe(false);
  // Paper Moon was queued without an artist, so it counts as seen for any artist.
  expect(seen('Anyone', 'Paper Moon')).toBe(true);
  expect(seen('', 'Anything')).toBe(true);

  const renamed = showWith(song('1', 'Ida Quill', 'Tonight'), song('2', '', 'Paper Moon'));
  // Keeps the requests of the loaded show, so that only the version differs. The new title must be
  // recorded although nothing was queued anew.
  store.save({ ...renamed, requests: store.load()?.requests ?? [] });
  expect(seen('Ida Quill', 'Tonight')).toBe(true);
});

test('files of the library change only while they are as the host saw them, and leave nothing behind', () => {
  using opened = openStore();
  const { store, db } = opened;
  const [a, b, cached] = [media('a', 'a'), media('b', 'b'), media('cached', 'c')];
  // Two of the files are imported, one of them with a source path; the third is saved as cached.
  // The calls below treat them differently.
  store.saveImportedMedia(showWith(), [{ ...a, sourcePath: '/disc/a.cdg' }, b], '/disc');
  store.save(showWith(), [cached]);

  const names = store.mediaFilenames();
  expect(names).toEqual(
    new Map([
      ['a', 'a.cdg'],
      ['b', 'b.mp4'],
      ['cached', 'cached.mp4'],
    ]),
  );
  store.save(showWith(song('a', 'Ida Quill', 'Tonight')));
  // The very same map: a save without media must not make the store build the names again.
  expect(store.mediaFilenames()).toBe(names);
  expect(store.mediaReferences('/disc//x/../a.cdg')).toEqual(['a']);
  // The new file has the content of b, and two songs of the library may not share one.
  expect(store.replaceMedia(empty, a, { path: '/new', fingerprint: b.fingerprint })).toBe('duplicate');
  // The path given as the old one isn't what is stored, so the change is refused as based on an
  // outdated view.
  expect(store.replaceMedia(empty, { ...a, path: '/old' }, { path: '/new', fingerprint: 'd' })).toBe('stale');
  expect(store.replaceMedia(empty, a, { path: '/new', fingerprint: 'd'.repeat(64) })).toBe('updated');
  expect(store.mediaFilenames().get('a')).toBe('new');
  expect(store.mediaSourcePath('a')).toBeNull();
  // Still describes the file as it was before the replacement, so nothing may be relinked.
  expect(store.relinkMedia(a, '/other')).toBe(false);
  expect(store.detachCachedMedia(b)).toBe(false);
  expect(store.detachCachedMedia(cached)).toBe(true);

  // The entry for b is right and comes first, the one for a is outdated. That b is still there
  // afterwards shows that one mismatch undoes the whole removal.
  const changed = [
    { id: 'b', path: b.path },
    { id: 'a', path: a.path },
  ];
  expect(() => store.removeLocalMedia(empty, changed)).toThrow('A source location changed. Select the files again.');
  expect(store.media('b')).toEqual(b);
  store.removeLocalMedia(empty, [{ id: 'b', path: b.path }]);
  expect(store.media('b')).toBeNull();
  expect(inspectShowUpgrade(db)).toEqual({ current: SHOW_SCHEMA_VERSION, hasShow: true });
});

test('the host rates the content of local files', () => {
  using opened = openStore();
  const { store } = opened;
  const key = `sha256:${'a'.repeat(64)}`;
  // A recording can be rated only once a file with its fingerprint is in the library.
  expect(() => store.localSongRatings([key])).toThrow('Local rating recording is unavailable.');
  // Two files with the same content are one recording, so they share one rating under one key.
  store.save(empty, [media('a', 'a'), media('copy', 'a')]);
  expect(store.rateLocalSong(key, 7)).toEqual({ recordingKey: key, average: 7, count: 1, ownVote: 7 });
  expect(store.localSongRatings([key])).toEqual([{ recordingKey: key, average: 7, count: 1, ownVote: 7 }]);
  for (const stars of [0, 11, 2.5]) expect(() => store.rateLocalSong(key, stars)).toThrow('1–10 stars');
  // Null takes the vote back; doing so again is no error and gives the same empty result.
  store.rateLocalSong(key, null);
  expect(store.rateLocalSong(key, null)).toEqual({ recordingKey: key, average: null, count: 0, ownVote: null });
  expect(() => store.localSongRatings(['youtube:aaaaaaaaaaa'])).toThrow('Choose local library recordings');
});

test('a missing song keeps the status that the host gave it last', () => {
  using opened = openStore();
  const { store } = opened;
  store.save(empty);
  const older = { id: 'older', singer: 'Ann', title: 'One', artist: '', createdAt: '2026-01-01T00:00:00.000Z' };
  const newer = { ...older, id: 'newer', createdAt: '2026-01-02T00:00:00.000Z' };
  store.addMissingSongRequest(newer);
  // The older request is added last, so the order expected next can only come from the creation
  // times.
  store.addMissingSongRequest(older);
  expect(store.missingSongRequests()).toEqual([newer, older]);
  // Setting the status that it already has succeeds but leaves no time of change.
  expect(store.setMissingSongStatus('older', 'pending', 'pending')).toBe(true);
  expect(store.missingSongReviews()).toContainEqual({ ...older, status: 'pending', updatedAt: null });
  expect(store.setMissingSongStatus('older', 'pending', 'reviewing')).toBe(true);
  // The second argument is the status the host last saw. It has become reviewing meanwhile, so the
  // change is refused and the newer decision stays.
  expect(store.setMissingSongStatus('older', 'pending', 'declined')).toBe(false);
  expect(store.setMissingSongStatus('gone', 'pending', 'declined')).toBe(false);
  expect(store.missingSongReviews().map(({ status }) => status)).toEqual(['pending', 'reviewing']);
  expect(() => store.setMissingSongStatus('older', 'reviewing', 'lost')).toThrow('Invalid missing-song review.');
  // The clock was set back.
  store.addMissingSongRequest({ ...older, id: 'between', createdAt: '2026-01-01T12:00:00.000Z' });
  expect(store.missingSongReviews().map(({ id }) => id)).toEqual(['newer', 'between', 'older']);
});

test('a performance is resumed where it was, another one begins at the start', () => {
  using opened = openStore();
  opened.store.save(empty);
  opened.store.checkpoint('first', 12.5);
  opened.store.checkpoint('first', 13.5);
  expect(opened.store.position('first')).toBe(13.5);
  expect(opened.store.position('second')).toBe(0);
});

test('guests and host change one show, until one of them loses it', () => {
  using opened = openStore();
  const { store } = opened;
  store.save(empty);
  const installed: ShowState[] = [];
  // Stands in for the real queue: it writes the next state in a transaction of its own and only
  // then reports it as committed, upon which the store passes it to install.
  const build = (queue: GuestQueueStore) => (revision: number) => {
    queue.assertAuthority(false);
    const next = { ...(queue.show.read() ?? empty), revision };
    queue.show.transaction(() => queue.show.write(next));
    queue.committed(next, []);
  };
  let failures = 0;
  const install = (state: ShowState) => {
    // Fails after the write is committed, so file and running application no longer agree on the
    // show. From then on the store must refuse changes by guests and host alike.
    if (state.revision === 3) throw new Error('lost');
    installed.push(state);
  };
  const save = store.openRemoteQueue(build, install, () => failures++);
  expect(() => store.openRemoteQueue(build, install, () => {})).toThrow('Remote queue authority is already open.');
  save(2);
  expect(installed).toEqual([{ ...empty, revision: 2 }]);
  // The same object, not an equal one: the host goes on with exactly the state that the guests'
  // change produced.
  expect(store.load()).toBe(installed[0]);
  expect(() => save(3)).toThrow(RECOVERY);
  expect(() => store.save(empty)).toThrow(RECOVERY);
  expect(failures).toBe(1);
});

test('quitting ends what guests may change, but a room can still be closed and the host can save', () => {
  using opened = openStore();
  const { store } = opened;
  // Gives out the check itself as the authority, so the test can ask directly whether a change
  // would be allowed. The argument true marks the closing of a room, which stays possible.
  const authority = store.openRemoteQueue(
    (queue) => queue.assertAuthority,
    () => {},
    () => {},
  );
  store.disableRemoteQueue();
  expect(() => authority(false)).toThrow('Remote queueing is shutting down.');
  authority(true);
  store.save(empty);
});
