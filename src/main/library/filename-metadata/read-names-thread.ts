import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { NamesToRead, ReadName } from './read-names.ts';

/** A library is read in many parts; after that nobody may ask again for the rest of the night. */
const IDLE_MS = 10_000;

/** Reads file names away from the main loop, one order after the other. */
export class ReadNamesThread {
  #thread: Worker | null = null;
  #end: NodeJS.Timeout | undefined;
  #last: Promise<unknown> = Promise.resolve();

  read(names: NamesToRead): Promise<readonly ReadName[]> {
    const answer = this.#last.then(() => this.#read(names));
    this.#last = answer.catch(() => {});
    return answer;
  }

  async #read(names: NamesToRead): Promise<readonly ReadName[]> {
    clearTimeout(this.#end);
    const thread = this.#thread ?? new Worker(new URL('./read-names-worker.ts', import.meta.url));
    this.#thread = thread;
    thread.ref();
    thread.postMessage(names);
    try {
      const [answer] = await once(thread, 'message');
      return answer;
    } catch (error) {
      this.#thread = null;
      throw error;
    } finally {
      // An idle thread doesn't keep the application alive.
      thread.unref();
      this.#end = setTimeout(() => {
        void thread.terminate();
        this.#thread = null;
      }, IDLE_MS).unref();
    }
  }
}
