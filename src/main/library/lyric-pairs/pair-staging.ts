import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { Refusal } from '../../../shared/refusal.ts';
import type { StagedPair } from './stage-pair.ts';
import type { StagingReply, StagingRequest } from './staging-worker.ts';

const IDLE_MS = 10_000;

/**
 * Copies and hashes pairs in a thread, away from the main loop: a folder that is imported again is read as fast as its
 * drive allows. The thread waits a moment for the next pair, for starting one takes longer than most pairs.
 */
export class PairStaging {
  #waiting: Worker | null = null;
  #idle: NodeJS.Timeout | undefined;

  async stage(request: StagingRequest, signal: AbortSignal): Promise<StagedPair> {
    signal.throwIfAborted();
    clearTimeout(this.#idle);
    const thread = this.#waiting ?? this.#start();
    this.#waiting = null;
    thread.ref();
    try {
      const answer = once(thread, 'message', { signal });
      thread.postMessage(request);
      const [reply]: StagingReply[] = await answer;
      this.#keep(thread);
      if (reply && 'staged' in reply) return reply.staged;
      throw reply && 'refusal' in reply ? new Refusal(reply.refusal) : reply?.fault;
    } catch (error) {
      // Nothing may write into the folder any more.
      if (this.#waiting !== thread) await thread.terminate();
      throw error;
    }
  }

  #start(): Worker {
    const thread = new Worker(new URL('./staging-worker.ts', import.meta.url));
    // Whoever waits for an answer hears of it too.
    thread.on('error', () => {});
    thread.on('exit', () => {
      if (this.#waiting === thread) this.#waiting = null;
    });
    return thread;
  }

  #keep(thread: Worker): void {
    thread.unref();
    this.#waiting = thread;
    this.#idle = setTimeout(() => {
      this.#waiting = null;
      void thread.terminate();
    }, IDLE_MS).unref();
  }
}
