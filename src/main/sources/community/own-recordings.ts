import { lstatSync } from 'node:fs';
import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises';
import type { CatalogTrack } from '../../../domain/library/online-songs.ts';
import { isVersionAllowed } from '../../../domain/show/allowed-versions.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { type SongIdentity, songIdentity } from '../../../domain/songs/song-identity.ts';
import { sourceIsVisible } from '../../../domain/songs/version-source.ts';
import { isThere } from '../../../machine/is-there.ts';
import { remembered } from '../../../shared/remembered.ts';
import { CatalogEvidence } from '../../library/catalog-evidence.ts';
import { isLocalSong } from '../../library/local-song.ts';
import type { CheckSongFile } from '../../media/check-song-file.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import type { MediaRow } from '../../store/media-rows.ts';
import { ConfirmedRecordings } from './confirmed-recordings.ts';
import { localCatalogNumber } from './local-catalog-number.ts';

/** So long a request waits for files that are being looked at. */
const PATIENCE_MS = 1250;

/** Are sorted in one turn of the main loop. */
const SONGS_AT_ONCE = 1000;

/** The host's own versions of each song. */
type OwnVersions = ReadonlyMap<SongIdentity, readonly LibraryVersion[]>;

/** By the library, as soon as they have been sorted. */
const sortedVersions = new WeakMap<readonly LibraryVersion[], OwnVersions>();

/** Bit by bit: all of a large library at once would hold up the show. */
const sortOwnVersions = remembered(async (library: readonly LibraryVersion[]): Promise<OwnVersions> => {
  const versions = new Map<SongIdentity, LibraryVersion[]>();
  for (const [place, version] of library.entries()) {
    if (place % SONGS_AT_ONCE === 0) await nextTurn();
    const song = isLocalSong(version) ? songIdentity(version) : null;
    if (song === null) continue;
    const same = versions.get(song);
    if (same) same.push(version);
    else versions.set(song, [version]);
  }
  sortedVersions.set(library, versions);
  return versions;
});

/** At once, also when the library has just changed. */
function ownVersionsOf(library: readonly LibraryVersion[], song: SongIdentity): readonly LibraryVersion[] {
  const versions = sortedVersions.get(library);
  if (versions) return versions.get(song) ?? [];
  return library.filter((version) => isLocalSong(version) && songIdentity(version) === song);
}

/**
 * Finds out which video of the catalog the host has as a file of his own: the catalog and the file must name the same
 * number. Artist and title alone never tell.
 */
export class OwnRecordings {
  readonly #running: Running;
  readonly #services: Uses<'preparation'>;
  readonly #evidence: CatalogEvidence;
  readonly #confirmed = new ConfirmedRecordings();
  readonly #closing = new AbortController();
  #isLearning = false;

  constructor(running: Running, services: Uses<'preparation'>, checkFile: CheckSongFile) {
    this.#running = running;
    this.#services = services;
    this.#evidence = new CatalogEvidence(checkFile);
  }

  /** Learns the numbers of what was found, and begins to look at the files that may be the same recordings. */
  learn(basis: string, tracks: readonly CatalogTrack[]): void {
    this.#confirmed.remember(basis, tracks, performance.now());
    if (this.#isLearning) return;
    this.#isLearning = true;
    const numbered = new Set(tracks.filter(({ catalogNumber }) => catalogNumber).map(songIdentity));
    this.#look([...numbered])
      .catch(this.#running.reportFault)
      .finally(() => {
        this.#isLearning = false;
      });
  }

  /** Resolves when the files that may be this video have been looked at, or after a moment. */
  async checked(youtubeId: string): Promise<void> {
    // The searches have looked at a few files only, and perhaps not at these.
    const looked = this.#look([this.#confirmed.songOf(youtubeId)]);
    await Promise.race([looked, wait(PATIENCE_MS, undefined, { ref: false })]);
  }

  /** Null also when it isn't clear, or when the video itself is here. */
  find(basis: string, remote: LibraryVersion, state: ShowState): string | null {
    const { sourceVisibility } = this.#running.settings;
    const number = this.#confirmed.numberOf(basis, remote, performance.now());
    const isSought =
      sourceVisibility.local && sourceVisibility.karaokenerds && sourceIsVisible(remote, sourceVisibility);
    const song = songIdentity(remote);
    if (number === null || song === null || !isSought || this.#services.preparation.isHere(remote.id)) return null;
    const same: string[] = [];
    for (const { version, media } of this.#videosAmong(state, ownVersionsOf(state.versions, song))) {
      // Also what is on a drive that hangs counts as here.
      if (!this.#services.preparation.isHere(version.id) || !isThere(media.path)) continue;
      const status = lstatSync(media.path, { bigint: true, throwIfNoEntry: false });
      if (!status?.isFile() || status.size === 0n) continue;
      const tag = this.#evidence.catalogTagFor(media, status);
      // It might be the same recording as well.
      if (tag === null) return null;
      if (localCatalogNumber(version, media.path, tag) === number) same.push(version.id);
    }
    const [only = null, ...others] = same;
    return others.length === 0 ? only : null;
  }

  shutdown(): void {
    this.#closing.abort();
  }

  async #look(songs: readonly (SongIdentity | null)[]): Promise<void> {
    const known = songs.filter((song) => song !== null);
    if (known.length === 0 || !this.#running.settings.sourceVisibility.local) return;
    const own = await sortOwnVersions(this.#running.state.versions);
    const { signal } = this.#closing;
    if (signal.aborted) return;
    const versions = known.flatMap((song) => own.get(song) ?? []);
    const media = this.#videosAmong(this.#running.state, versions).map((video) => video.media);
    await this.#evidence.check(media, signal);
  }

  /** Those that the show allows, each with its file. */
  #videosAmong(
    state: ShowState,
    versions: readonly LibraryVersion[],
  ): readonly { readonly version: LibraryVersion; readonly media: MediaRow }[] {
    const { store, settings } = this.#running;
    return versions.flatMap((version) => {
      const media = isVersionAllowed(state, version.id, settings) ? store.media(version.id) : null;
      return media !== null && /\.mp4$/i.test(media.path) ? { version, media } : [];
    });
  }
}
