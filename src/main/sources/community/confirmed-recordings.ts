import { fullProducerCatalogNumber } from '../../../domain/library/catalog-number.ts';
import type { CatalogTrack } from '../../../domain/library/online-songs.ts';
import type { LibraryVersion } from '../../../domain/songs/library-version.ts';
import { type SongIdentity, songIdentity } from '../../../domain/songs/song-identity.ts';

const MOST_RECORDINGS = 4000;
const LIFETIME_MS = 15 * 60_000;

interface Confirmation {
  readonly number: string;
  readonly identity: SongIdentity;
  readonly expiresAt: number;
}

/** Which catalog numbers the latest searches gave to which videos. They hold as long as the same catalog is searched. */
export class ConfirmedRecordings {
  #basis = '';
  readonly #byVideo = new Map<string, Confirmation>();

  /** A video that comes without a number, or with two, loses the one it had. */
  remember(basis: string, tracks: readonly CatalogTrack[], nowMs: number): void {
    if (basis !== this.#basis) this.#byVideo.clear();
    this.#basis = basis;
    const found = new Map<string, Confirmation | null>();
    for (const track of tracks) {
      if (track.youtubeId === null) continue;
      const number = fullProducerCatalogNumber(track.catalogNumber);
      const identity = songIdentity(track);
      const before = found.get(track.youtubeId);
      const isClear =
        before === undefined || (before !== null && before.number === number && before.identity === identity);
      const isConfirmed = number !== null && identity !== null && isClear;
      found.set(track.youtubeId, isConfirmed ? { number, identity, expiresAt: nowMs + LIFETIME_MS } : null);
    }
    for (const [video, confirmation] of found) {
      this.#byVideo.delete(video);
      if (confirmation) this.#byVideo.set(video, confirmation);
    }
    for (const video of this.#byVideo.keys()) {
      if (this.#byVideo.size <= MOST_RECORDINGS) break;
      this.#byVideo.delete(video);
    }
  }

  /** Null: no catalog number is known for this video. */
  songOf(youtubeId: string): SongIdentity | null {
    return this.#byVideo.get(youtubeId)?.identity ?? null;
  }

  numberOf(basis: string, version: LibraryVersion, nowMs: number): string | null {
    if (basis !== this.#basis || version.source?.provider !== 'youtube') return null;
    const known = this.#byVideo.get(version.source.videoId);
    return known && nowMs < known.expiresAt && known.identity === songIdentity(version) ? known.number : null;
  }
}
