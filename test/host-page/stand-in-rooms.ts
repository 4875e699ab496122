import { type LanRoomStatus, lanRoom } from '../../src/bridges/lan-room.ts';
import { type RemoteControllerStatus, remoteHostController } from '../../src/bridges/remote-host-controller.ts';
import type { AnsweredBridge } from './answered-bridge.ts';

const CLOSED: LanRoomStatus = {
  available: true,
  room: 'closed',
  roomId: null,
  lanOrigin: null,
  invitation: null,
  guests: [],
  interfaces: [{ id: 'wireless', label: 'wlan0 (192.168.77.1)' }],
  message: '',
};
const GUESTS = ['Юрій', 'Ines Vaara-Lindqvist', 'さくら', 'Maximiliana Featheringstone-Okonkwo'];

/** A room in the local network that opens whatever its files are, but not on port 1. */
export function answerRooms({ answer, push }: AnsweredBridge): void {
  const { remote } = lanRoom;
  let status = CLOSED;
  let invitations = 0;
  const become = (patch: Partial<LanRoomStatus>) => {
    status = { ...status, ...patch };
    push(remote.subscribe, status);
  };
  answer(remote.status, () => status);
  answer(remote.chooseCertificate, () => ({ token: 'certificate', label: 'sing.nettlewick.example.pem' }));
  answer(remote.choosePrivateKey, () => ({ token: 'key', label: 'sing.nettlewick.example.key' }));
  answer(remote.openLan, async ({ hostname, port }) => {
    become({ room: 'opening' });
    await new Promise((resolve) => setTimeout(resolve, 100));
    if (port === 1) {
      become(CLOSED);
      throw new Error('Remote room could not open. Check the TLS files, trust, hostname and selected interface.');
    }
    const guests = GUESTS.map((name, index) => ({ singerId: `singer-${index}`, name }));
    become({ room: 'open', roomId: 'room', lanOrigin: `https://${hostname}:${port}`, guests });
  });
  answer(remote.closeRoom, () => become(CLOSED));
  answer(remote.createInvitation, (seconds) => {
    invitations += 1;
    const link = `${status.lanOrigin}/singer/#invite=${`${invitations}`.padStart(43, 'HIUAxrPmD-P5svKXuYeNQluhBYuPaDopeaqMKV8Wggo')}`;
    become({ invitation: { link, endsAt: Date.now() + seconds * 1000 } });
    return link;
  });
  answer(remote.copyInvitation, () => {});
  answer(remote.revokeInvitations, () => become({ invitation: null }));
  answer(remote.revokeGuest, (singerId) =>
    become({ guests: status.guests.filter((one) => one.singerId !== singerId) }),
  );
}

/** The host's controller starts whatever its files are, but not on port 1. */
export function answerController({ answer }: AnsweredBridge): void {
  const { remoteHostController: controller } = remoteHostController;
  let status: RemoteControllerStatus = {
    username: '',
    url: null,
    interfaces: ['192.168.77.1'],
    certificate: '',
    privateKey: '',
  };
  const become = (patch: Partial<RemoteControllerStatus>) => {
    status = { ...status, ...patch };
    return status;
  };
  answer(controller.status, () => status);
  answer(controller.setCredentials, ({ username }) => become({ username }));
  answer(controller.chooseFile, (kind) =>
    become({ [kind]: `sing.nettlewick.example.${kind === 'certificate' ? 'pem' : 'key'}` }),
  );
  answer(controller.start, ({ hostname, port }) => {
    if (port === 1) throw new Error('Another program uses this port. Choose a different one.');
    return become({ url: `https://${hostname}:${port}/host/` });
  });
  answer(controller.stop, () => become({ url: null }));
  answer(controller.open, () => {});
}
