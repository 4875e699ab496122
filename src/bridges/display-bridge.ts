import type { DisplayState } from './display-state.ts';
import { type Bridge, listener, oneWay } from './members.ts';

/** The singer display's side: `qmrDisplay` in its page. */
export const displayBridge = {
  ready: oneWay<readonly []>('display:ready'),
  subscribe: listener<readonly [state: DisplayState]>('display:state'),
  /** -1: the page before, 1: the next. */
  onQueuePage: listener<readonly [direction: -1 | 1]>('display:queue-page'),
};

export type DisplayBridge = Bridge<typeof displayBridge>;
