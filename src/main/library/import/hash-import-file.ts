import { ReadyThread } from '../../../machine/ready-thread.ts';
import type { HashAnswer, HashFailure, HashProgress } from './hash-worker.ts';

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

const IDLE_MS = 10_000;

const thread = new ReadyThread<string, HashAnswer, HashProgress>(new URL('./hash-worker.ts', import.meta.url), IDLE_MS);

/**
 * The fingerprint of a file, taken in a thread so that the main loop stays free. Who cancels hears so when nothing reads
 * the file any more.
 */
export async function hashImportFile(
  path: string,
  signal: AbortSignal,
  progress: ((read: number, total: number) => void) | null,
): Promise<string> {
  const answer = await thread
    .ask(path, signal, ({ read, total }) => progress?.(read, total))
    .catch((error: unknown) => {
      throw signal.aborted ? new ImportCancelled() : error;
    });
  if ('reason' in answer) throw new ImportFileError(answer.reason);
  return answer.fingerprint;
}
