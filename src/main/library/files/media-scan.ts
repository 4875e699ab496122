import { Worker } from 'node:worker_threads';
import type { MediaReviewIssue, MediaReviewResult } from '../../../bridges/library.ts';
import { threadEnvironment } from '../../../machine/run-in-thread.ts';
import type { ScanAnswer, ScanOrder } from './media-scan-worker.ts';

interface RunningScan extends PromiseWithResolvers<readonly MediaReviewIssue[] | null> {
  readonly id: string;
}

/** Looks at the files of many songs in a thread, which stays ready for the next time. One scan at a time. */
export class MediaScan {
  #thread: Worker | null = null;
  /** The thread has them already. */
  #songs: readonly string[] | null = null;
  /** The same list for as long as the thread finds the same. */
  #issues: readonly MediaReviewIssue[] = [];
  #current: RunningScan | null = null;

  get isRunning(): boolean {
    return this.#current !== null;
  }

  /** `songs` are ids of versions; the show in `database` tells where their files are. */
  async scan(id: string, database: string, songs: readonly string[]): Promise<MediaReviewResult> {
    if (this.#current !== null) return { status: 'busy' };
    const scan: RunningScan = { id, ...Promise.withResolvers() };
    this.#current = scan;
    const thread = this.#thread ?? this.#start();
    const order: ScanOrder = { database, songs: songs === this.#songs ? null : songs };
    this.#songs = songs;
    thread.ref();
    thread.postMessage(order);
    try {
      const issues = await scan.promise;
      return issues === null ? { status: 'cancelled' } : { status: 'completed', checked: songs.length, issues };
    } finally {
      // An idle thread doesn't keep the application alive.
      thread.unref();
      this.#current = null;
    }
  }

  /** Null: whichever runs. */
  cancel(id: string | null): void {
    if (this.#current === null || (id !== null && this.#current.id !== id)) return;
    void this.#thread?.terminate();
    this.#thread = null;
    this.#current.resolve(null);
  }

  #start(): Worker {
    const thread = new Worker(new URL('./media-scan-worker.ts', import.meta.url), { env: threadEnvironment() });
    // A thread that was cancelled has nothing more to say.
    const current = () => (this.#thread === thread ? this.#current : null);
    const end = (cause: unknown) => {
      current()?.reject(new Error('The song files could not be looked at.', { cause }));
      if (this.#thread === thread) this.#thread = null;
    };
    thread.on('message', (answer: ScanAnswer) => {
      if (this.#thread !== thread) return;
      this.#issues = answer ?? this.#issues;
      this.#current?.resolve(this.#issues);
    });
    thread.on('error', end);
    thread.on('exit', end);
    this.#thread = thread;
    this.#songs = null;
    this.#issues = [];
    return thread;
  }
}
