import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import { hostBridge } from '../../../../src/bridges/host-bridge.ts';
import { type AnsweredBridge, createAnsweredBridge } from '../../../../test/host-page/answered-bridge.ts';
import { createHost, type Host } from './host.ts';

/** The host window's state and actions without a page; `own`: what answers by itself. */
export function startHost(own: Partial<HostBridge> = {}): Host & Pick<AnsweredBridge, 'answer' | 'push'> {
  const { members, answer, push } = createAnsweredBridge(hostBridge);
  return { ...createHost({ ...members, ...own } as HostBridge), answer, push };
}
