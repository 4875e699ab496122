import { existsSync } from 'node:fs';
import { dirname } from 'node:path';
import { Worker } from 'node:worker_threads';
import { threadEnvironment } from './run-in-thread.ts';

/** What the one cell of the memory says that both threads share. */
export const LOOK = { gone: 0, there: 1, asked: 2, underWay: 3 } as const;

/** Waited for twice at most. A drive that is well answers within a fraction of a millisecond. */
const PATIENCE_MS = 50;
/** So often it is waited for a thread that hasn't begun yet: on a busy computer that takes a while. */
const MOST_WAITS = 100;
/** So soon after an answer its folder is asked directly, which is much quicker: each click asks for the same files. */
const SURELY_WELL_MS = 1;

const look = new Int32Array(new SharedArrayBuffer(Int32Array.BYTES_PER_ELEMENT));
let thread: Worker | null = null;
let lastAnswer = { folder: '', at: 0 };

/** So that the first question doesn't wait for a thread. */
export function prepareToLook(): Worker {
  if (thread) return thread;
  thread = new Worker(new URL('./is-there-worker.ts', import.meta.url), {
    workerData: look,
    env: threadEnvironment(),
  });
  thread.unref();
  return thread;
}

/**
 * As `existsSync`, for a caller that can't wait: a drive that hangs would hold up the whole application. Null: nobody knows,
 * since a drive doesn't answer. Until it does, no other one is asked either.
 */
export function isThere(path: string): boolean | null {
  const folder = dirname(path);
  if (folder === lastAnswer.folder && performance.now() < lastAnswer.at + SURELY_WELL_MS) return existsSync(path);
  const answer = askThread(path);
  if (answer !== null) lastAnswer = { folder, at: performance.now() };
  return answer;
}

function askThread(path: string): boolean | null {
  if (Atomics.load(look, 0) >= LOOK.asked) return null;
  Atomics.store(look, 0, LOOK.asked);
  prepareToLook().postMessage(path);
  for (let waits = 0; waits < MOST_WAITS; waits++) {
    const state = Atomics.load(look, 0);
    if (state < LOOK.asked) return state === LOOK.there;
    const isLate = Atomics.wait(look, 0, state, PATIENCE_MS) === 'timed-out';
    if (isLate && state === LOOK.underWay) return null;
  }
  return null;
}
