import { type LanRoomStatus, lanRoom } from '../../src/bridges/lan-room.ts';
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
