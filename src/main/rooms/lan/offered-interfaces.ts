import { randomUUID } from 'node:crypto';
import { isIPv4 } from 'node:net';
import { networkInterfaces } from 'node:os';
import type { LanRoomInterface } from '../../../bridges/lan-room.ts';
import { isLocalAddress } from '../https/listener-place.ts';

const MOST = 100;

export interface OfferedInterface extends LanRoomInterface {
  readonly address: string;
}

/** Reads the private networks of this computer. The same address on the same interface keeps its id, also when it was away. */
export function interfaceReader(): () => readonly OfferedInterface[] {
  const ids = new Map<string, string>();
  const idOf = (label: string) => {
    const id = ids.get(label) ?? randomUUID();
    ids.set(label, id);
    return id;
  };
  return () =>
    Object.entries(networkInterfaces())
      .flatMap(([name, entries = []]) =>
        entries
          .filter(({ internal, address }) => !internal && isIPv4(address) && isLocalAddress(address))
          .map(({ address }) => {
            const label = `${name.replace(/\p{Cc}/gu, '').slice(0, 100)} (${address})`;
            return { id: idOf(label), label, address };
          }),
      )
      .slice(0, MOST);
}
