import { type Bridge, oneWay } from './members.ts';

/** The queue display's side: `qmrQueueDisplay` in its page. */
export const queueDisplayBridge = {
  ready: oneWay<readonly []>('queue-display:ready'),
};

export type QueueDisplayBridge = Bridge<typeof queueDisplayBridge>;
