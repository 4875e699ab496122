import type { DisplayBridge } from '../../src/bridges/display-bridge.ts';
import type { HostBridge } from '../../src/bridges/host-bridge.ts';
import type { QueueDisplayBridge } from '../../src/bridges/queue-display-bridge.ts';

/** What the application places into its pages. Import this file once in a page's entry. */
declare global {
  const qmr: HostBridge;
  const qmrDisplay: DisplayBridge;
  const qmrQueueDisplay: QueueDisplayBridge;
}
