import { enableCompileCache } from 'node:module';
import { Worker } from 'node:worker_threads';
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
  const { promise, resolve, reject } = Promise.withResolvers<string>();
  const thread = new Worker(new URL('./hash-worker.ts', import.meta.url), {
    workerData: path,
    env: threadEnvironment(),
  });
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
    return await promise;
  } finally {
    signal.removeEventListener('abort', cancel);
    thread.off('message', hear);
    await thread.terminate();
  }
}

/** Without the cache of compiled modules a thread starts three times as slowly, which counts in a large folder. */
function threadEnvironment(): Record<string, string> {
  const { directory } = enableCompileCache();
  return directory === undefined ? {} : { NODE_COMPILE_CACHE: directory };
}

function tell(progress: HashProgress | null, { read, total }: { readonly read: number; readonly total: number }): void {
  try {
    progress?.(read, total);
  } catch {
    // Whoever only watches doesn't disturb the hashing.
  }
}
