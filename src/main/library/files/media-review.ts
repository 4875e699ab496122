import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import type { MediaReviewIssue, MediaReviewResult } from '../../../bridges/library.ts';
import { visibleVersions } from '../../../domain/show/allowed-versions.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { sourceIsVisible } from '../../../domain/songs/version-source.ts';
import { isThere } from '../../../machine/is-there.ts';
import type { LibraryRunning } from '../library-running.ts';
import { isLocalSong, localSong } from '../local-song.ts';
import { inspectMediaLocation } from './media-location.ts';
import { MediaScan } from './media-scan.ts';

/** Where the songs' files are now. */
export interface MediaReview {
  /** Ids of the local songs whose file was gone when all were last looked at. */
  readonly missingSongs: ReadonlySet<string>;
  /** The same for songs of every source. */
  readonly goneFiles: ReadonlySet<string>;
  /** A song has got its file since then. */
  fileCame(versionId: string): void;
  /** A sentence when the song's own file can't be queued; null when it can, and for songs from elsewhere. */
  refusalToQueue(versionId: string): Promise<string | null>;
  /** For the host, who waits for it and can cancel it. `id`: of this review. */
  review(id: string): Promise<MediaReviewResult>;
  cancelReview(id: string): void;
  /**
   * Quietly, also of sources that the host has hidden: their songs are sung, too. Ids of local songs; null when it could not
   * be found out now.
   */
  missing(): Promise<readonly string[] | null>;
  /** Ends every running scan. */
  shutdown(): void;
}

const RELINK = 'The source file is unavailable. Right-click the song in Song Library and choose Relink File.';

export function createMediaReview(running: LibraryRunning): MediaReview {
  const reviewed = new MediaScan();
  const listed = new MediaScan();
  const localIds = createIds(
    running,
    (song) => isLocalSong(song) && sourceIsVisible(song, running.settings.sourceVisibility),
  );
  const allIds = createIds(running, () => true);
  let issues: readonly MediaReviewIssue[] = [];
  let missing: readonly string[] = [];
  let missingSongs: ReadonlySet<string> = new Set();
  let goneFiles: ReadonlySet<string> = new Set();
  /** Since the scan that is under way began: it may not have seen their files. */
  const came = new Set<string>();
  const database = join(running.profileFolder, 'show.sqlite');

  return {
    get missingSongs() {
      return missingSongs;
    },
    get goneFiles() {
      return goneFiles;
    },
    fileCame(versionId) {
      came.add(versionId);
      if (goneFiles.has(versionId)) goneFiles = goneFiles.difference(new Set([versionId]));
    },
    async review(id) {
      if (running.shuttingDown) return { status: 'cancelled' };
      const result = await reviewed.scan(id, database, localIds());
      if (result.status !== 'completed') return result;
      const visible = new Set(localIds());
      return { ...result, issues: result.issues.filter(({ versionId }) => visible.has(versionId)) };
    },
    cancelReview: (id) => reviewed.cancel(id),
    async missing() {
      if (running.shuttingDown) return null;
      if (!listed.isRunning) came.clear();
      const result = await listed.scan(randomUUID(), database, allIds());
      if (result.status !== 'completed') return null;
      // The same list for the same issues: the host window, which asks all the time, then gets nothing anew.
      if (result.issues !== issues) {
        issues = result.issues;
        const gone = issues.filter(({ reason }) => reason !== 'unavailable').map(({ versionId }) => versionId);
        goneFiles = new Set(gone).difference(came);
        missing = gone.filter((versionId) => localSong(running.state, versionId) !== null);
        missingSongs = new Set(missing);
        // Another song may be next now.
        running.broadcast();
      }
      return missing;
    },
    async refusalToQueue(versionId) {
      if (localSong(running.state, versionId) === null) return null;
      const path = running.store.media(versionId)?.path ?? null;
      // Whoever waits for a drive that hangs waits for ever. The song's start finds out.
      if (path !== null && isThere(path) === null) return missingSongs.has(versionId) ? RELINK : null;
      const reason = path === null ? 'missing' : await inspectMediaLocation(path);
      if (running.shuttingDown) return 'The application is closing.';
      if ((running.store.media(versionId)?.path ?? null) !== path) return 'The song link changed. Try adding it again.';
      return reason === 'missing' || reason === 'invalid' ? RELINK : null;
    },
    shutdown() {
      reviewed.cancel(null);
      listed.cancel(null);
    },
  };
}

/** Of songs that the show allows: the same list for as long as neither songs nor preferences change. */
function createIds(running: LibraryRunning, isMeant: (song: LibraryVersion) => boolean): () => readonly string[] {
  let seen: readonly unknown[] = [];
  let ids: readonly string[] = [];
  return () => {
    const { state, settings } = running;
    const now = [state.versions, state.policy, settings];
    if (now.some((part, place) => part !== seen[place])) {
      seen = now;
      ids = visibleVersions(state, settings)
        .filter(isMeant)
        .map(({ id }) => id);
    }
    return ids;
  };
}
