import type { MediaReviewIssue, MediaReviewResult } from '../../bridges/library.ts';
import { filenameOf, type Inspect, inspectMediaLocation } from './media-location.ts';

export interface SongLocation {
  /** The id of the version. */
  readonly id: string;
  /** Empty: the song has no file. */
  readonly path: string;
}

/** Looks at the places of many files, one after the other. One scan at a time. */
export class MediaScan {
  readonly #inspect: Inspect | undefined;
  #current: { readonly id: string; isCancelled: boolean } | null = null;

  constructor(inspect?: Inspect) {
    this.#inspect = inspect;
  }

  async scan(id: string, locations: () => readonly SongLocation[]): Promise<MediaReviewResult> {
    if (this.#current !== null) return { status: 'busy' };
    const scan = { id, isCancelled: false };
    this.#current = scan;
    try {
      const songs = locations();
      const issues: MediaReviewIssue[] = [];
      for (const { id: versionId, path } of songs) {
        if (scan.isCancelled) break;
        const reason = await inspectMediaLocation(path, this.#inspect);
        if (reason !== null) issues.push({ versionId, filename: filenameOf(path), reason });
      }
      return scan.isCancelled ? { status: 'cancelled' } : { status: 'completed', checked: songs.length, issues };
    } finally {
      this.#current = null;
    }
  }

  /** Null: whichever runs. */
  cancel(id: string | null): void {
    if (this.#current !== null && (id === null || this.#current.id === id)) this.#current.isCancelled = true;
  }
}
