import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import type { fingerprintMedia } from './fingerprint-media.ts';
import type { SongCheckAnswer } from './song-check-worker.ts';

export type CheckSongFile = typeof fingerprintMedia;

export interface SongFileCheck {
  readonly check: CheckSongFile;
  /** So that the first song doesn't wait for a thread. */
  prepare(): void;
}

/**
 * Reads whole files in a thread that stays ready for the next song. There it takes a third of the time, and the main
 * loop stays free for what plays. Each file that is read at the same time has a thread of its own: a drive that hangs
 * holds up no song of another one.
 */
export function createSongFileCheck(): SongFileCheck {
  let ready: Worker | null = null;
  const keepReady = (thread: Worker) => {
    // An idle thread doesn't keep the application alive.
    thread.unref();
    ready = thread;
  };
  const start = () => {
    const thread = new Worker(new URL('./song-check-worker.ts', import.meta.url));
    thread.on('exit', () => {
      if (ready === thread) ready = null;
    });
    return thread;
  };

  const check: CheckSongFile = async (path, signal) => {
    signal?.throwIfAborted();
    const thread = ready ?? start();
    ready = null;
    thread.ref();
    thread.postMessage(path);
    let answer: SongCheckAnswer;
    try {
      [answer] = await once(thread, 'message', signal ? { signal } : {});
    } catch (error) {
      void thread.terminate();
      if (!ready) keepReady(start());
      throw error;
    }
    if (ready) void thread.terminate();
    else keepReady(thread);
    if (answer.result) return answer.result;
    throw Object.assign(new Error(answer.message), { code: answer.code });
  };

  return {
    check,
    prepare() {
      if (!ready) keepReady(start());
    },
  };
}
