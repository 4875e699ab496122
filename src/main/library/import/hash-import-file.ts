import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import { threadEnvironment } from '../../../machine/run-in-thread.ts';
import type { HashFailure, HashWorkerMessage } from './hash-worker.ts';

export class ImportFileError extends Error {
  override readonly name = 'ImportFileError';
  readonly reason: HashFailure;

  constructor(reason: HashFailure) {
    super(`Import failed: ${reason === 'changed' ? 'source changed during import' : reason}`);
    this.reason = reason;
  }
}

export class ImportCancelled extends Error {
  override readonly name = 'ImportCancelled';

  constructor() {
    super('Import cancelled.');
  }
}

export type HashProgress = (read: number, total: number) => void;

/**
 * The fingerprint of a file, taken in a thread of its own so that the main loop stays free. Also a failure arrives only
 * after the thread has ended.
 */
export async function hashImportFile(
  path: string,
  signal: AbortSignal,
  progress: HashProgress | null,
): Promise<string> {
  if (signal.aborted) throw new ImportCancelled();
  return hashIn(startThread(), path, signal, progress);
}

/** How many threads start beside each other for the next files. A song that plays needs its share of the computer. */
const MOST_READY = Math.min(3, Math.floor(availableParallelism() / 2));

/** For many files one after another: starting a thread takes far longer than hashing a small file, so it begins early. */
export class HashThreads {
  readonly #ready = new Set<Worker>();
  #files = 0;

  async hash(path: string, signal: AbortSignal, progress: HashProgress | null): Promise<string> {
    if (signal.aborted) throw new ImportCancelled();
    const [first] = this.#ready;
    const thread = first ?? startThread();
    this.#ready.delete(thread);
    // A single file needs no second thread.
    while (this.#ready.size < Math.min(this.#files, MOST_READY)) this.#prepare();
    this.#files += 1;
    return hashIn(thread, path, signal, progress);
  }

  async close(): Promise<void> {
    await Promise.all([...this.#ready].map((thread) => thread.terminate()));
  }

  #prepare(): void {
    const thread = startThread();
    this.#ready.add(thread);
    // One that couldn't start serves no file; the next one will say why.
    thread.on('error', () => {});
    thread.on('exit', () => this.#ready.delete(thread));
  }
}

async function hashIn(
  thread: Worker,
  path: string,
  signal: AbortSignal,
  progress: HashProgress | null,
): Promise<string> {
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  const hear = (message: HashWorkerMessage) => {
    if (message.type === 'done') resolve(message.hash);
    else if (message.type === 'error') reject(new ImportFileError(message.reason));
    else tell(progress, message);
  };
  const cancel = () => reject(new ImportCancelled());
  thread.on('message', hear);
  thread.on('error', (cause) => reject(new Error('The file could not be read.', { cause })));
  thread.on('exit', () => reject(new Error('The hash worker stopped unexpectedly.')));
  signal.addEventListener('abort', cancel);
  try {
    thread.postMessage(path);
    return await promise;
  } finally {
    signal.removeEventListener('abort', cancel);
    thread.off('message', hear);
    await thread.terminate();
  }
}

function startThread(): Worker {
  return new Worker(new URL('./hash-worker.ts', import.meta.url), { env: threadEnvironment() });
}

function tell(progress: HashProgress | null, { read, total }: { readonly read: number; readonly total: number }): void {
  try {
    progress?.(read, total);
  } catch {
    // A fault in the display of the progress doesn't disturb the hashing.
  }
}
