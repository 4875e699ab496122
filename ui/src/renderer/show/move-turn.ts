import type { HostCommand } from '../../../../src/bridges/host-command.ts';
import type { Host } from '../host/host.ts';

type Move = Extract<HostCommand, { readonly type: 'moveRequest' | 'promoteRequest' }>;

/** The rotation follows the turn to its new place. The new order comes before the answer. */
export async function moveTurn({ state, sendCommand }: Host, move: Move, successText: string | null): Promise<void> {
  state.change({ movedRequestId: move.requestId });
  await sendCommand(move, successText);
  state.change({ movedRequestId: '' });
}
