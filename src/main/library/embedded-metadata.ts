/*
 * Reads title and artist from a song's file and gives a status for every way in which that ends
 * without them. A read first finds the song's media row, then takes the single place in #current,
 * and compares the row again once the tags are there. A cancel with the same id, the closing of
 * the host window and the shutdown all abort the same controller.
 */
import type { EmbeddedMetadataResult } from '../../bridges/library.ts';
import { isVersionAllowed } from '../../domain/show/allowed-versions.ts';
import type { CheckSongFile } from '../media/check-song-file.ts';
import type { MediaRow } from '../store/media-rows.ts';
import type { LibraryRunning } from './library-running.ts';
import { localSong } from './local-song.ts';
import { readEmbeddedTags } from './read-embedded-tags.ts';

/** Reads the tags in a song's file for the host, who waits for it. One file at a time. */
export class EmbeddedMetadata {
  readonly #running: LibraryRunning;
  readonly #check: CheckSongFile;
  #current: { readonly requestId: string; readonly cancellation: AbortController } | null = null;

  constructor(running: LibraryRunning, check: CheckSongFile) {
    this.#running = running;
    this.#check = check;
  }

  async read(versionId: string, requestId: string): Promise<EmbeddedMetadataResult> {
    const { hostWindow, profileFolder } = this.#running;
    const media = this.#mediaOf(versionId);
    if (media === null || hostWindow === null) return { status: 'unsupported' };
    // Nothing is awaited between this check and taking the place below, so two reads can't both
    // get through.
    if (this.#current !== null) return { status: 'busy' };
    const cancellation = new AbortController();
    this.#current = { requestId, cancellation };
    const endWatching = hostWindow.closed.subscribe(() => cancellation.abort());
    try {
      const result = await readEmbeddedTags(media, profileFolder, this.#check, cancellation.signal);
      // The abort wins over whatever the read came back with, also over tags that were ready.
      if (cancellation.signal.aborted) return { status: 'cancelled' };
      // The song may have been relinked, hidden or removed during the read; then its tags no
      // longer belong to what the library shows.
      const now = this.#mediaOf(versionId);
      const isSame = now?.path === media.path && now.fingerprint === media.fingerprint;
      return result.status === 'ready' && !isSame ? { status: 'changed' } : result;
    } finally {
      // Runs after a failure, too. Otherwise every later read would be 'busy'.
      endWatching();
      this.#current = null;
    }
  }

  cancel(requestId: string): void {
    if (this.#current?.requestId === requestId) this.#current.cancellation.abort();
  }

  shutdown(): void {
    this.#current?.cancellation.abort();
  }

  /** Null: no song whose file the host may look into now. */
  #mediaOf(versionId: string): MediaRow | null {
    const { shuttingDown, state, settings, store } = this.#running;
    const isSeen =
      !shuttingDown && localSong(state, versionId) !== null && isVersionAllowed(state, versionId, settings);
    return isSeen ? store.media(versionId) : null;
  }
}
