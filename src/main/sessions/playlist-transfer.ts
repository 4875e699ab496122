/*
 * Writes a playlist to a new file, and brings one in by way of a preview that the host has to
 * confirm. `preview` reads a file, matches its songs with the library and keeps the result as
 * `#review` under a random token; `apply` takes that token, matches again and imports only if the
 * outcome is still the same. Export and preview run as jobs of one `ExportJobs`, so they exclude
 * each other, and `apply` refuses while one is under way.
 */
import { randomUUID } from 'node:crypto';
import type { PlaylistExportResult, PlaylistImportResult, PlaylistPreview } from '../../bridges/exports.ts';
import { MAX_PLAYLIST_FILE_BYTES, type PlaylistFile, parsePlaylistFile } from '../../domain/library/playlist-file.ts';
import {
  type MatchCandidate,
  matchPlaylist,
  type PlaylistDestination,
  type PlaylistMatch,
  parsePlaylistDestination,
} from '../../domain/library/playlist-match.ts';
import type { RecordingKey } from '../../domain/songs/recording-key.ts';
import { Refusal } from '../../shared/refusal.ts';
import { shortString } from '../../shared/short-string.ts';
import { ExportJobs, writeNewTextExport } from './export-jobs.ts';
import { isPlaylistFilename, readPlaylistFile } from './read-playlist-file.ts';

const PREVIEW_LASTS_MS = 600_000;

export interface PlaylistTransferPorts {
  /** The host's choice of a file; null: he gave up, or there is nobody to ask now. */
  pickExport(): Promise<string | null>;
  pickImport(): Promise<string | null>;
  /** Null: there is no such playlist. */
  snapshot(playlistId: string): { readonly file: PlaylistFile; readonly omitted: number } | null;
  /** Every song of the show with one of these recordings. */
  candidates(recordings: ReadonlySet<RecordingKey>): readonly MatchCandidate[];
  apply(
    destination: PlaylistDestination,
    versionIds: readonly string[],
  ): { readonly playlistId: string; readonly added: number };
  now(): number;
  reportFault(error: unknown): void;
}

/** What the host was shown of a file, and may still agree to. */
interface Review {
  readonly token: string;
  readonly expiresAt: number;
  readonly file: PlaylistFile;
  readonly matches: readonly PlaylistMatch[];
}

/** Playlists to files and from files, which another computer wrote. */
export class PlaylistTransfer {
  readonly #ports: PlaylistTransferPorts;
  readonly #jobs: ExportJobs<{ readonly status: 'saved'; readonly count: number; readonly omitted: number }>;
  /**
   * One at most: a new preview, an import, a change, expiry, the host's discard or the shutdown
   * ends it.
   */
  #review: Review | null = null;

  constructor(ports: PlaylistTransferPorts) {
    this.#ports = ports;
    this.#jobs = new ExportJobs(ports.reportFault);
  }

  export(playlistId: unknown): Promise<PlaylistExportResult> {
    return this.#jobs.run(async (): Promise<PlaylistExportResult> => {
      if (this.#jobs.leftover) return this.#jobs.leftover;
      // Anything but a short string ends like an unknown playlist, and the port doesn't see it.
      const found = shortString(playlistId) ? this.#ports.snapshot(playlistId) : null;
      if (found === null) return { status: 'invalid' };
      const { file, omitted } = found;
      const text = `${JSON.stringify(file, null, 2)}\n`;
      // The file must pass the same parser that reads it on import, so none is written that
      // couldn't come back. The size counts bytes, not characters: an é takes two.
      if (parsePlaylistFile(file) === null || Buffer.byteLength(text) > MAX_PLAYLIST_FILE_BYTES) {
        return { status: 'too-large' };
      }
      const path = await this.#ports.pickExport();
      if (path === null) return { status: 'cancelled' };
      // The host can type another name in the dialog than the one suggested, so it is checked
      // after his choice.
      if (!isPlaylistFilename(path)) return { status: 'invalid' };
      return this.#jobs.save(() => writeNewTextExport(path, text), {
        status: 'saved',
        count: file.songs.length,
        omitted,
      });
    });
  }

  preview(): Promise<PlaylistPreview> {
    return this.#jobs.run(async (): Promise<PlaylistPreview> => {
      // Before the dialog, so the old token ends even if the host then cancels or the file is
      // invalid.
      this.#review = null;
      const path = await this.#ports.pickImport();
      if (path === null) return { status: 'cancelled' };
      const file = await readPlaylistFile(path);
      if (file === null) return { status: 'invalid' };
      const matches = this.#match(file);
      const token = randomUUID();
      // The ten minutes begin once the file is read and matched, not when the dialog opens.
      this.#review = { token, expiresAt: this.#ports.now() + PREVIEW_LASTS_MS, file, matches };
      const songs = file.songs.map(({ title, artist }, index) => {
        return { title, artist, status: matches[index]?.status ?? 'unidentified' };
      });
      return { status: 'ready', token, name: file.name, songs };
    });
  }

  discard(token: unknown): void {
    // A late discard with an old token leaves a newer preview alone.
    if (this.#review?.token === token) this.#review = null;
  }

  /** Only what the host was shown: when the library is another one by now, he has to look again. */
  apply(token: unknown, destination: unknown): PlaylistImportResult {
    // `apply` runs without a pause from here to the import, so the library can't change between
    // the comparison and the import.
    if (this.#jobs.busy) return { status: 'busy' };
    const review = this.#review;
    if (review === null || review.token !== token) return { status: 'stale' };
    // With a preview made at 0, 599,999 is in time and 600,000 is too late.
    if (this.#ports.now() >= review.expiresAt) return this.#stale();
    const target = parsePlaylistDestination(destination);
    if (target === null) return { status: 'invalid' };
    try {
      const matches = this.#match(review.file);
      // Both must agree: a song can still be matched, but with another version than the host saw.
      // More copies of a recording can turn a match into an ambiguous one.
      const isAsShown = matches.every(({ status, versionId }, index) => {
        const shown = review.matches[index];
        return shown?.status === status && shown.versionId === versionId;
      });
      if (!isAsShown) return this.#stale();
      const versionIds = matches.flatMap(({ versionId }) => versionId ?? []);
      const songCount = matches.length;
      // A file without songs may become an empty playlist for a singer. One that has songs, but no
      // match, may not, and neither may an empty one for `kj`. The preview stays, so the host can
      // choose another destination.
      if (versionIds.length === 0 && (songCount > 0 || target.kind === 'kj')) return { status: 'no-matches' };
      // Cleared before the import, so a token works once, even if the import throws; then the host
      // needs a new preview.
      this.#review = null;
      const { playlistId, added } = this.#ports.apply(target, versionIds);
      // Counts songs without a match as well as those that the import didn't add: 4 in the file
      // and 2 added make 2 skipped.
      return { status: 'imported', playlistId, added, skipped: songCount - added };
    } catch (error) {
      // A `Refusal` is an expected no and isn't reported as a fault; the host gets `failed` either
      // way.
      if (!(error instanceof Refusal)) this.#ports.reportFault(error);
      return { status: 'failed' };
    }
  }

  #stale(): PlaylistImportResult {
    this.#review = null;
    return { status: 'stale' };
  }

  #match({ songs }: PlaylistFile): readonly PlaylistMatch[] {
    // Songs without a recording are left out of the search but stay in `songs`, so the matches
    // keep the file's order and indexes.
    const recordings = new Set(songs.flatMap(({ recording }) => recording ?? []));
    return matchPlaylist(songs, this.#ports.candidates(recordings));
  }

  retryCleanup(): Promise<PlaylistExportResult> {
    return this.#jobs.retryCleanup();
  }

  shutdown(): Promise<boolean> {
    this.#review = null;
    return this.#jobs.shutdown();
  }
}
