import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';

/**
 * What comes to `qmr` with a later capability, as far as this page uses it. While a member is absent, so is everything
 * that needs it. Once its channel stands in `src/bridges`, its line here goes.
 */
interface LaterMembers {
  /** Gives the sentence that says what was done. */
  installControlCli(): Promise<{ readonly message: string }>;
  showControlCli(): Promise<void>;
}

export type PageBridge = HostBridge & Partial<LaterMembers>;
