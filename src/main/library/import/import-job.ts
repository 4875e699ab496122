/*
 * Runs imports through an `ImportBatch`, one at a time, and answers questions about the latest
 * one. A finished batch stays in place, so its results can be paged through until `start` replaces
 * it. The promise from `run` is kept beside the batch, which lets `wait` and `shutdown` tell when
 * the work is over.
 */
import { randomUUID } from 'node:crypto';
import { isAbsolute } from 'node:path';
import type { ImportJobProgress, ImportResultPage } from '../../../bridges/library.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { ImportBatch, type ImportPorts, type ImportSettings } from './import-batch.ts';

const MAX_PAGE = 100;

/** Runs one import at a time and remembers the last. */
export class ImportJob {
  readonly #ports: ImportPorts;
  #batch: ImportBatch | null = null;
  /**
   * Already resolved, so waiting before the first import returns at once.
   */
  #ended: Promise<void> = Promise.resolve();

  constructor(ports: ImportPorts) {
    this.#ports = ports;
  }

  get active(): boolean {
    return this.#batch?.active ?? false;
  }

  /** Null before the first import. */
  snapshot(): ImportJobProgress | null {
    return this.#batch?.progress ?? null;
  }

  start(kind: 'files' | 'folder', paths: readonly string[], settings: ImportSettings): ImportJobProgress {
    if (this.active) throw new Refusal('An import is already in progress.');
    // `every` is true for an empty list, hence the separate length check.
    if (paths.length === 0 || !paths.every((path) => isAbsolute(path))) throw new Refusal('Invalid import selection.');
    const batch = new ImportBatch(randomUUID(), settings, this.#ports);
    // Read before `run`, so the caller gets the state the import starts from, the same one that is
    // published first.
    const { progress } = batch;
    this.#batch = batch;
    this.#ports.publish(progress);
    this.#ended = batch.run(kind, paths);
    return progress;
  }

  /** False: this import doesn't run. */
  cancel(jobId: string): boolean {
    if (!this.#batch?.active || this.#batch.progress.jobId !== jobId) return false;
    this.#batch.cancel();
    return true;
  }

  page(jobId: string, offset: number, limit: number): ImportResultPage {
    const isRequest = Number.isSafeInteger(offset) && offset >= 0 && Number.isSafeInteger(limit);
    // Without a batch the left side is undefined and matches no id, so a request before the first
    // import is refused too.
    if (this.#batch?.progress.jobId !== jobId || !isRequest || limit < 1 || limit > MAX_PAGE) {
      throw new Refusal('Invalid import results request.');
    }
    return this.#batch.page(offset, limit);
  }

  /** Resolves when no import runs. */
  wait(): Promise<void> {
    return this.#ended;
  }

  shutdown(): Promise<void> {
    if (this.active) this.#batch?.cancel();
    return this.#ended;
  }
}
