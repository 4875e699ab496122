import type { DatabaseSync } from 'node:sqlite';
import { KJ_PICKS_ID, type PerformanceHistoryEntry } from '../../domain/library/collections.ts';
import type { PlaylistDestination } from '../../domain/library/playlist-match.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import type { ShowState, Singer } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import type { MissingSongRequest, MissingSongReview } from '../../domain/songs/missing-song-review.ts';
import type { SongRating } from '../../domain/songs/song-rating.ts';
import { failureWith } from '../../shared/failure.ts';
import { Refusal } from '../../shared/refusal.ts';
import { Collections } from './collections.ts';
import { openHostShowDatabase } from './host-database.ts';
import { addImportedPlaylistItems } from './imported-playlists.ts';
import { readLocalRatings, writeLocalRating } from './local-ratings.ts';
import {
  changeMedia,
  deleteMedia,
  deleteOrigin,
  detachMedia,
  type MediaLocation,
  type MediaRecord,
  type MediaRow,
  prepareMediaSearch,
  putMedia,
  readMediaByFingerprint,
  readMediaFingerprints,
  readMediaLocations,
  readMediaLocationsOf,
  readMediaReferences,
  readMediaSource,
  readMediaWithContent,
  rememberMedia,
} from './media-rows.ts';
import { migrateShowSchema } from './migration.ts';
import { changeMissingSongStatus, insertMissingSong, MissingSongs, requestsOf } from './missing-songs.ts';
import { numberOf } from './row-values.ts';
import { openReaderBeside, openShowFile } from './show-file.ts';
import { createShowSnapshot } from './show-snapshot.ts';
import { recordQueuedSongs, songSeenBefore } from './song-history.ts';
import { type StoredShow, storedShow, UncertainCommit } from './stored-show.ts';

/** What the guests' queue works with: the host's own connection and show, and the rules of who may change them. */
export interface GuestQueueStore {
  readonly db: DatabaseSync;
  readonly show: StoredShow;
  /** Makes a show that the guests' queue has committed the current one. */
  readonly committed: InstallShow;
  /** Throws when the queue may not change the show now. A room can be closed longer than songs can be requested. */
  readonly assertAuthority: (isCleanup: boolean) => void;
  readonly reportUncertainCommit: () => void;
}

/** `commands`: those that led to it. */
type InstallShow = (state: ShowState, commands: readonly ShowCommand[]) => void;

/** The show on disk. One command is one transaction. */
export class Store {
  readonly collections: Collections;
  readonly media: (versionId: string) => MediaRow | null;
  /** Names without their folders, which never leave the store this way. The same map until a file changes. */
  readonly mediaFilenames: () => ReadonlyMap<string, string>;
  readonly #db: DatabaseSync;
  readonly #show: StoredShow;
  readonly #missingSongs: MissingSongs;
  #hasFault = false;
  #isFrozen = false;
  #isRemoteDisabled = false;
  #isRemoteOpen = false;

  static async openForHost(filename: string): Promise<Store> {
    try {
      return new Store(await openHostShowDatabase(filename));
    } catch (failure) {
      throw failureWith(filename, failure);
    }
  }

  /** Takes the connection over: it is also closed when this fails. */
  constructor(source: string | DatabaseSync) {
    const db = typeof source === 'string' ? openShowFile(source, { readOnly: false }) : source;
    try {
      if (typeof source === 'string') migrateShowSchema(db);
      // The cache must be larger than the show: an unchanged page then costs a comparison and no reading.
      db.exec('PRAGMA journal_mode = WAL; PRAGMA synchronous = FULL; PRAGMA cache_size = -262144');
      prepareMediaSearch(db);
      const media = rememberMedia(db);
      this.media = media.find;
      this.mediaFilenames = media.filenames;
      this.#db = db;
      this.#show = storedShow(db);
      this.#missingSongs = new MissingSongs(db);
      this.collections = new Collections(db, () => this.assertAuthority());
    } catch (failure) {
      db.close();
      throw failure;
    }
  }

  /** The show as it was last saved, or null in a new database. */
  load(): ShowState | null {
    return this.#show.read();
  }

  /** The store must stay open until it settles. */
  async backup(destination: string): Promise<void> {
    this.assertAuthority();
    using reader = openReaderBeside(this.#db);
    await createShowSnapshot(reader, destination);
  }

  /** Ends all changes and keeps what a restore is about to replace, even if it is damaged. */
  async backupBeforeRestore(destination: string): Promise<void> {
    this.assertAuthority();
    this.#isFrozen = true;
    using reader = openReaderBeside(this.#db);
    try {
      await createShowSnapshot(reader, destination);
    } catch (failure) {
      if (!(failure instanceof Refusal)) throw failure;
      await createShowSnapshot(reader, destination, null);
    }
  }

  /** A show that isn't saved, or can't be, is the current one all the same: guests build on it, and the next save has it. */
  goOnFrom(state: ShowState): void {
    this.#show.goOnFrom(state);
  }

  save(state: ShowState, media: readonly MediaRecord[] = [], history: PerformanceHistoryEntry | null = null): void {
    this.#transaction(() => this.#write(state, media, history));
  }

  /** `directory`: the folder that the host imported, which names the playlist of its songs. */
  saveImportedMedia(state: ShowState, media: readonly MediaRecord[], directory: string | null): void {
    this.#transaction(() => {
      this.#write(state, media, null);
      if (media.length === 0) return;
      const ids = media.map(({ id }) => id);
      addImportedPlaylistItems(this.#db, ids, directory);
    });
  }

  /** `selected`: each song with the path that the host saw, null for one without a file. */
  removeLocalMedia(state: ShowState, selected: readonly { readonly id: string; readonly path: string | null }[]): void {
    this.#transaction(() => {
      deleteMedia(this.#db, selected);
      this.#write(state, [], null);
    });
  }

  saveDiscoveredKjPick(state: ShowState, versionId: string): void {
    this.#transaction(() => {
      this.#write(state, [], null);
      this.collections.mutate({ type: 'add', playlistId: KJ_PICKS_ID, versionId }, state.singers, state.versions);
    });
  }

  importPlaylist(
    destination: PlaylistDestination,
    versionIds: readonly string[],
    singers: readonly Singer[],
    versions: readonly LibraryVersion[],
  ): { readonly playlistId: string; readonly added: number } {
    return this.#transaction(() => this.collections.importMatches(destination, versionIds, singers, versions));
  }

  /** Gives a song a file with other content, unless another song already has it or the row has changed. */
  replaceMedia(
    state: ShowState,
    expected: MediaRow,
    replacement: { readonly path: string; readonly fingerprint: string },
  ): 'duplicate' | 'stale' | 'updated' {
    return this.#transaction(() => {
      if (this.byFingerprint(replacement.fingerprint) !== null) return 'duplicate';
      if (!changeMedia(this.#db, expected, replacement)) return 'stale';
      deleteOrigin(this.#db, expected.id);
      this.#write(state, [], null);
      return 'updated';
    });
  }

  /** False when the row is no longer as expected. The file itself is left alone. */
  relinkMedia(expected: MediaRow, path: string): boolean {
    this.assertAuthority();
    return changeMedia(this.#db, expected, { path, fingerprint: expected.fingerprint });
  }

  /** The same content, found again in other places. */
  moveMedia(media: readonly MediaRecord[]): void {
    this.#transaction(() => putMedia(this.#db, media));
  }

  /** False when the row is no longer as expected, or belongs to an imported song. */
  detachCachedMedia(expected: MediaRow): boolean {
    this.assertAuthority();
    return detachMedia(this.#db, expected);
  }

  #write(state: ShowState, media: readonly MediaRecord[], history: PerformanceHistoryEntry | null): void {
    putMedia(this.#db, media);
    recordQueuedSongs(this.#db, this.#show.read(), state);
    this.#show.write(state);
    if (history !== null) this.collections.record(history);
  }

  #transaction<Result>(change: () => Result): Result {
    this.assertAuthority();
    try {
      return this.#show.transaction(change);
    } catch (failure) {
      if (failure instanceof UncertainCommit) this.#hasFault = true;
      throw failure instanceof Refusal ? failure : failureWith(this.#db.location(), failure);
    }
  }

  /** True also for a song without an artist or a title. */
  songSeenBefore(song: { readonly artist: string; readonly title: string }): boolean {
    this.assertAuthority();
    return songSeenBefore(this.#db, song);
  }

  /** Keeps how far the current performance has come. */
  checkpoint(generationId: string, seconds: number): void {
    this.assertAuthority();
    this.#db
      .prepare(
        `INSERT INTO checkpoint (id, generation, position) VALUES (1, ?, ?)
          ON CONFLICT (id) DO UPDATE SET generation = excluded.generation, position = excluded.position`,
      )
      .run(generationId, seconds);
  }

  position(generationId: string): number {
    const row = this.#db.prepare('SELECT position FROM checkpoint WHERE id = 1 AND generation = ?').get(generationId);
    return row === undefined ? 0 : numberOf(row.position);
  }

  byFingerprint(fingerprint: string): MediaRow | null {
    return readMediaByFingerprint(this.#db, fingerprint);
  }

  mediaWithContent(fingerprints: Iterable<string>): ReadonlyMap<string, string> {
    return readMediaWithContent(this.#db, fingerprints);
  }

  mediaFingerprints(): ReadonlyMap<string, string> {
    return readMediaFingerprints(this.#db);
  }

  mediaSourcePath(versionId: string): string | null {
    return readMediaSource(this.#db, versionId);
  }

  /** For scripts outside this project, as `mediaLocations`. */
  mediaReferences(path: string): readonly string[] {
    return readMediaReferences(this.#db, path);
  }

  libraryMediaLocations(): readonly MediaLocation[] {
    return readMediaLocations(this.#db);
  }

  mediaLocationsOf(versionIds: readonly string[]): readonly MediaLocation[] {
    return readMediaLocationsOf(this.#db, versionIds);
  }

  /** For scripts outside this project. Within it `libraryMediaLocations` tells more. */
  mediaLocations(): readonly { readonly id: string; readonly path: string }[] {
    return readMediaLocations(this.#db).map(({ id, path }) => ({ id, path }));
  }

  localSongRatings(keys: unknown): readonly SongRating[] {
    return readLocalRatings(this.#db, keys);
  }

  /** Null takes the rating back. */
  rateLocalSong(key: unknown, value: unknown): SongRating {
    this.assertAuthority();
    return writeLocalRating(this.#db, key, value, new Date());
  }

  addMissingSongRequest(request: MissingSongRequest): void {
    this.assertAuthority();
    insertMissingSong(this.#db, request);
  }

  missingSongRequests(): readonly MissingSongRequest[] {
    return requestsOf(this.missingSongReviews());
  }

  missingSongReviews(): readonly MissingSongReview[] {
    return this.#missingSongs.reviews();
  }

  /** False when the request no longer has the status that the host saw. */
  setMissingSongStatus(id: unknown, expected: unknown, next: unknown): boolean {
    const isChanged = this.#transaction(() => changeMissingSongStatus(this.#db, id, expected, next, new Date()));
    if (isChanged) this.#missingSongs.readAgain(String(id));
    return isChanged;
  }

  /** Throws when the show may not be changed. */
  assertAuthority(): void {
    if (this.#hasFault) throw new UncertainCommit(null);
    if (this.#isFrozen) throw new Refusal('The show is restarting to restore a backup.');
  }

  /** From here on guests change nothing more; the host still can. */
  disableRemoteQueue(): void {
    this.#isRemoteDisabled = true;
  }

  assertRemoteQueueAvailable(): void {
    this.assertAuthority();
    if (this.#isRemoteDisabled) throw new Refusal('Remote queueing is shutting down.');
  }

  /** Builds the one guests' queue of this store. `install` must be done when it returns. */
  openRemoteQueue<Queue>(
    build: (store: GuestQueueStore) => Queue,
    install: InstallShow,
    onAuthorityFailure: () => void,
  ): Queue {
    this.assertRemoteQueueAvailable();
    if (this.#isRemoteOpen) throw new Refusal('Remote queue authority is already open.');
    const fail = () => {
      this.#hasFault = true;
      quietly(onAuthorityFailure);
    };
    const queue = build({
      db: this.#db,
      show: this.#show,
      committed(state, commands) {
        if (quietly(() => install(state, commands))) return;
        fail();
        throw new UncertainCommit(null);
      },
      assertAuthority: (isCleanup) => (isCleanup ? this.assertAuthority() : this.assertRemoteQueueAvailable()),
      reportUncertainCommit: fail,
    });
    this.#isRemoteOpen = true;
    return queue;
  }

  /** False once it has been closed, for good. */
  get isOpen(): boolean {
    return this.#db.isOpen;
  }

  close(): void {
    this.#db.close();
  }
}

/** True when the step ended at once and gave nothing. A later failure of it is dropped. */
function quietly(step: () => unknown): boolean {
  try {
    const result = step();
    if (result instanceof Promise) result.catch(() => {});
    return result === undefined;
  } catch {
    return false;
  }
}
