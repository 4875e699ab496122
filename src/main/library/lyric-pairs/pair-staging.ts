import { ReadyThread } from '../../../machine/ready-thread.ts';
import type { StagedPair } from './stage-pair.ts';

const IDLE_MS = 10_000;

export interface StagingRequest {
  readonly selected: string;
  readonly folder: string;
}

/**
 * Copies and hashes pairs in a thread, away from the main loop: a folder that is imported again is read as fast as its
 * drive allows. Who cancels hears so when nothing writes into the folder any more.
 */
export class PairStaging {
  readonly #thread = new ReadyThread<StagingRequest, StagedPair>(
    new URL('./staging-worker.ts', import.meta.url),
    IDLE_MS,
  );

  stage(request: StagingRequest, signal: AbortSignal): Promise<StagedPair> {
    return this.#thread.ask(request, signal);
  }
}
