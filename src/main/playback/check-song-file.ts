/*
 * Hands each file to one long-lived worker thread and turns its answers back into promises. A
 * number given to each request links the answer to whoever waits for it. If the thread ends, those
 * waiting are rejected, and the next request starts another one.
 */
import { Worker } from 'node:worker_threads';
import type { fingerprintMedia, MediaFingerprint } from '../library/fingerprint-media.ts';
import type { SongCheck, SongCheckAnswer } from './song-check-worker.ts';

export type CheckSongFile = typeof fingerprintMedia;

interface Waiting {
  resolve(result: MediaFingerprint): void;
  reject(error: Error): void;
}

/**
 * Reads whole files in a thread that stays ready for the next song. There it takes a third of the time, and the main
 * loop stays free for what plays.
 */
export function createSongFileCheck(): CheckSongFile {
  const waiting = new Map<number, Waiting>();
  let thread: Worker | null = null;
  let lastId = 0;

  const start = (): Worker => {
    const started = new Worker(new URL('./song-check-worker.ts', import.meta.url));
    started.on('message', (answer: SongCheckAnswer) => {
      // An answer to a request that was cancelled meanwhile finds no entry and is dropped.
      const asked = waiting.get(answer.id);
      if (answer.result) asked?.resolve(answer.result);
      else asked?.reject(Object.assign(new Error(answer.message), { code: answer.code }));
    });
    const end = (cause: unknown) => {
      // An error is followed by an exit, so this can run twice for one thread; the second time it
      // must not forget a successor.
      if (thread === started) thread = null;
      for (const { reject } of waiting.values()) reject(new Error('The song file could not be checked.', { cause }));
    };
    started.on('error', end);
    started.on('exit', end);
    started.unref();
    return started;
  };
  thread = start();

  return async (path, signal) => {
    thread ??= start();
    const { promise, resolve, reject } = Promise.withResolvers<MediaFingerprint>();
    // Four bytes hold one Int32. Shared memory lets the cancelling show in the thread without a
    // message that would have to wait its turn.
    const asked: SongCheck = { id: ++lastId, path, cancelled: new Int32Array(new SharedArrayBuffer(4)) };
    waiting.set(asked.id, { resolve, reject });
    const cancel = () => {
      Atomics.store(asked.cancelled, 0, 1);
      reject(new Error('Media verification was cancelled.'));
    };
    // A signal that has already been aborted fires no event any more, so it is looked at directly.
    if (signal?.aborted) cancel();
    signal?.addEventListener('abort', cancel, { once: true });
    // Keeps the process alive until the answer has come, the opposite of the idle state.
    thread.ref();
    thread.postMessage(asked);
    try {
      return await promise;
    } finally {
      signal?.removeEventListener('abort', cancel);
      waiting.delete(asked.id);
      // An idle thread doesn't keep the application alive.
      if (waiting.size === 0) thread?.unref();
    }
  };
}
