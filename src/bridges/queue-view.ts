import type { SingerQueue, SingerQueueOptions } from '../domain/show/singer-queue.ts';

/** What a queue board shows, and how. */
export interface QueueView extends SingerQueue, SingerQueueOptions {
  /** Read from afar, on a television. */
  readonly largeText: boolean;
  /** The pages turn by themselves. */
  readonly autoCycle: boolean;
  /** Another one when another show began: the board goes back to its first page. */
  readonly resetKey: number;
}
