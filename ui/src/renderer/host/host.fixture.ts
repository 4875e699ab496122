import { hostBridge } from '../../../../src/bridges/host-bridge.ts';
import { type AnsweredBridge, createAnsweredBridge } from '../../../../test/host-page/answered-bridge.ts';
import { createHost, type Host } from './host.ts';
import type { PageBridge } from './page-bridge.ts';

/** The host window's state and actions without a page; `later` stands in for channels that aren't served yet. */
export function startHost(later: Partial<PageBridge> = {}): Host & Pick<AnsweredBridge, 'answer' | 'push'> {
  const { members, answer, push } = createAnsweredBridge(hostBridge);
  return { ...createHost({ ...members, ...later } as PageBridge), answer, push };
}
