import { queueDisplayBridge } from '../../../../src/bridges/queue-display-bridge.ts';

/** Whether the audience can be shown the whole queue. The channel that brings it to the queue display comes with it. */
export const QUEUE_VIEWS_THERE = Object.hasOwn(queueDisplayBridge, 'subscribe');
