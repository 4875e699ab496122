/*
 * Ties the lifecycle of the local network room to the running application. Each new status goes to
 * the host window through the room's subscribe channel, and an invitation that ends by itself
 * while the room is open becomes an error notice.
 */
import { lanRoom } from '../../bridges/lan-room.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { HostRemoteLifecycle } from './lan/host-remote-lifecycle.ts';
import { createLanHostProvider } from './lan/lan-host-provider.ts';

const INVITATION_ENDED =
  'The invitation to the Local Network Room has ended. Choose New Invitation for guests who come late.';

/** The room that guests reach in the local network. */
export type LanRoom = HostRemoteLifecycle;

export function createLanRoom(running: Running, services: Uses<'remoteAuthority'>): LanRoom {
  return new HostRemoteLifecycle(
    createLanHostProvider(running, services),
    (status) => running.tellHost(lanRoom.remote.subscribe, status),
    () => running.showNotice(INVITATION_ENDED, 'error'),
  );
}
