import { displayBridge } from './display-bridge.ts';
import { hostBridge } from './host-bridge.ts';

/**
 * By global name, what stands in the pages. The host window and the singer display see the same two objects; the main
 * process answers each only on its own channels.
 */
export const SHOW_WINDOW_BRIDGES = { qmr: hostBridge, qmrDisplay: displayBridge };
