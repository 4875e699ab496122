import { parentPort } from 'node:worker_threads';
import { adviceOn } from '../../../shared/failure.ts';
import { type StagedPair, stagePair } from './stage-pair.ts';

export interface StagingRequest {
  readonly selected: string;
  readonly folder: string;
}

/** What is an error's own beyond its message would be lost on the way: so the sentence is found here. */
export type StagingReply = { readonly staged: StagedPair } | { readonly refusal: string } | { readonly fault: unknown };

/** Whoever cancels ends the thread. */
const { signal } = new AbortController();

parentPort?.on('message', async ({ selected, folder }: StagingRequest) => {
  parentPort?.postMessage(await reply(selected, folder));
});

async function reply(selected: string, folder: string): Promise<StagingReply> {
  try {
    return { staged: await stagePair(selected, folder, signal) };
  } catch (fault) {
    const refusal = adviceOn(fault);
    return refusal === '' ? { fault } : { refusal };
  }
}
