import type { MediaReviewIssue, MediaReviewResult } from '../../../bridges/library.ts';
import { ReadyThread } from '../../../machine/ready-thread.ts';
import { beforeAbort } from '../../../shared/before-abort.ts';
import type { ScanAnswer, ScanOrder } from './media-scan-worker.ts';

/** Looks at the files of many songs in a thread. One scan at a time. */
export class MediaScan {
  readonly #thread = new ReadyThread<ScanOrder, ScanAnswer>(new URL('./media-scan-worker.ts', import.meta.url), null);
  /** The same list for as long as the thread finds the same. */
  #issues: readonly MediaReviewIssue[] = [];
  #current: { readonly id: string; readonly cancellation: AbortController } | null = null;

  get isRunning(): boolean {
    return this.#current !== null;
  }

  /** `songs` are ids of versions; the show in `database` tells where their files are. */
  async scan(id: string, database: string, songs: readonly string[]): Promise<MediaReviewResult> {
    if (this.#current !== null) return { status: 'busy' };
    const cancellation = new AbortController();
    const { signal } = cancellation;
    this.#current = { id, cancellation };
    try {
      // A drive that hangs holds its thread. Nobody waits for that.
      this.#issues = (await beforeAbort(this.#thread.ask({ database, songs }, signal), signal)) ?? this.#issues;
      return { status: 'completed', checked: songs.length, issues: this.#issues };
    } catch (error) {
      if (signal.aborted) return { status: 'cancelled' };
      throw error;
    } finally {
      this.#current = null;
    }
  }

  /** Null: whichever runs. */
  cancel(id: string | null): void {
    if (id === null || this.#current?.id === id) this.#current?.cancellation.abort();
  }
}
