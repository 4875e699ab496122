import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import type { HostActionResult } from '../../../../src/bridges/show.ts';
import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import type { Singer } from '../../../../src/domain/show/state.ts';
import { textKey } from '../../../../src/domain/songs/text-key.ts';
import { inTurn } from '../../../../src/shared/in-turn.ts';
import type { LiveRecord } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';

/**
 * Brings somebody new into the show and gives the singer's id, or fails with the sentence of what refused it. `seen`:
 * those among whom the host has missed the name. Who has come since then under this name is the one he means.
 */
export type AddNewcomer = (name: string, seen: readonly Singer[]) => Promise<string>;

export function createNewcomers(bridge: HostBridge, state: LiveRecord<HostState>): AddNewcomer {
  const add = async (name: string, seen: readonly Singer[]) => {
    const singers = state.current.show?.singers ?? [];
    const key = textKey(name);
    const known = singers.find((one) => !one.archived && textKey(one.name) === key && !byId.has(seen, one.id));
    if (known) return known.id;
    const id = crypto.randomUUID();
    accepted(await bridge.command({ type: 'addSinger', singer: { id, name } }), 'Could not add singer');
    return id;
  };
  // A second song for the same newcomer may follow at once.
  const oneByOne = inTurn();
  return (name, seen) => oneByOne(() => add(name, seen));
}

export function accepted(reply: HostActionResult, fallback: string): HostActionResult {
  if (!reply.ok) throw new Error(reply.error || fallback);
  return reply;
}
