import { lstatSync } from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import type { CatalogTrack } from '../../../domain/library/online-songs.ts';
import { isVersionAllowed } from '../../../domain/show/allowed-versions.ts';
import type { ShowState } from '../../../domain/show/state.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import {
  normalizeBlacklistIdentity,
  type SongIdentity,
  songIdentity,
  titleIn,
} from '../../../domain/songs/song-identity.ts';
import { sourceIsVisible } from '../../../domain/songs/version-source.ts';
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

/** What was looked up in a library. */
const knownSongs = remembered(
  (_library: readonly LibraryVersion[]) => new Map<SongIdentity, readonly LibraryVersion[]>(),
);

/** The host's own versions of these songs. To work out the identities of a whole large library would hold up the show. */
function localVersions(library: readonly LibraryVersion[], songs: readonly SongIdentity[]): readonly LibraryVersion[] {
  const known = knownSongs(library);
  const sought = songs.filter((song) => !known.has(song));
  if (sought.length > 0) {
    const titles = new Set(sought.map(titleIn));
    const isTitled = ({ title }: LibraryVersion) => titles.has(normalizeBlacklistIdentity(title));
    const found = Map.groupBy(
      library.filter((version) => isLocalSong(version) && isTitled(version)),
      songIdentity,
    );
    for (const song of sought) known.set(song, found.get(song) ?? []);
  }
  return songs.flatMap((song) => known.get(song) ?? []);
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
    this.#confirmed.remember(basis, tracks, Date.now());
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
    const number = this.#confirmed.numberOf(basis, remote, Date.now());
    const isSought =
      sourceVisibility.local && sourceVisibility.karaokenerds && sourceIsVisible(remote, sourceVisibility);
    if (number === null || !isSought || this.#services.preparation.isHere(remote.id)) return null;
    const same: string[] = [];
    for (const { version, media } of this.#videosOf(state, [songIdentity(remote)])) {
      if (!this.#services.preparation.isHere(version.id)) continue;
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
    const { state, settings } = this.#running;
    if (!settings.sourceVisibility.local) return;
    const media = this.#videosOf(state, songs).map((video) => video.media);
    await this.#evidence.check(media, this.#closing.signal);
  }

  /** The host's files of these songs that the show allows, of each in the order of the library. */
  #videosOf(
    state: ShowState,
    songs: readonly (SongIdentity | null)[],
  ): readonly { readonly version: LibraryVersion; readonly media: MediaRow }[] {
    const { store, settings } = this.#running;
    const identified = songs.filter((song) => song !== null);
    return localVersions(state.versions, identified).flatMap((version) => {
      const media = isVersionAllowed(state, version.id, settings) ? store.media(version.id) : null;
      return media !== null && /\.mp4$/i.test(media.path) ? { version, media } : [];
    });
  }
}
