/*
 * Answers each order to this thread with the pair that stagePair copies.
 */
import { answerOrders } from '../../../machine/ready-thread.ts';
import { adviceOn } from '../../../shared/failure.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { StagingRequest } from './pair-staging.ts';
import { stagePair } from './stage-pair.ts';

/** Whoever cancels ends the thread. */
const { signal } = new AbortController();

answerOrders(async ({ selected, folder }: StagingRequest) => {
  try {
    return await stagePair(selected, folder, signal);
  } catch (error) {
    const advice = adviceOn(error);
    // Advice for the user goes back as a Refusal; without any, the error itself does.
    throw advice === '' ? error : new Refusal(advice);
  }
});
