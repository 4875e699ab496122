import { lanRoom as channel } from '../../../bridges/lan-room.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import type { WindowChannels } from '../../window-channels.ts';

export function serveLanRoom(channels: WindowChannels, running: Running, { lanRoom }: Uses<'lanRoom'>): void {
  channels.answer('host', channel, {
    remote: {
      status: () => lanRoom.status(),
      chooseCertificate: () => lanRoom.select('certificate'),
      choosePrivateKey: () => lanRoom.select('privateKey'),
      openLan: (settings) => lanRoom.open(settings),
      closeRoom: () => lanRoom.close(),
      createInvitation: (seconds) => lanRoom.createInvitation(seconds),
      copyInvitation: () => running.desktop.clipboard.writeText(lanRoom.invitationLink()),
      revokeInvitations: () => lanRoom.revokeInvitations(),
      revokeGuest: (singerId) => lanRoom.revokeGuest(singerId),
    },
  });
  lanRoom.watch();
}
