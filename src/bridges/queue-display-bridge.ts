import type { QueueDisplayState } from './display-state.ts';
import { type Bridge, listener, oneWay, recordListener } from './members.ts';

/** The queue display's side: `qmrQueueDisplay` in its page. */
export const queueDisplayBridge = {
  subscribe: recordListener<QueueDisplayState>('queue-display:state'),
  /** -1: the page before, 1: the next. */
  onPage: listener<readonly [direction: -1 | 1]>('queue-display:page'),
  ready: oneWay<readonly []>('queue-display:ready'),
};

export type QueueDisplayBridge = Bridge<typeof queueDisplayBridge>;
