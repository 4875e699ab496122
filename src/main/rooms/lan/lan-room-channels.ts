import { lanRoom as channel } from '../../../bridges/lan-room.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import type { WindowChannels } from '../../window-channels.ts';

export function serveLanRoom(channels: WindowChannels, running: Running, { lanRoom }: Uses<'lanRoom'>): void {
  const { remote } = channel;
  channels.serve(remote.status, () => lanRoom.status());
  channels.serve(remote.chooseCertificate, () => lanRoom.select('certificate'));
  channels.serve(remote.choosePrivateKey, () => lanRoom.select('privateKey'));
  channels.serve(remote.openLan, (settings) => lanRoom.open(settings));
  channels.serve(remote.closeRoom, () => lanRoom.close());
  channels.serve(remote.createInvitation, (seconds) => lanRoom.createInvitation(seconds));
  channels.serve(remote.copyInvitation, () => running.desktop.clipboard.writeText(lanRoom.invitationLink()));
  channels.serve(remote.revokeInvitations, () => lanRoom.revokeInvitations());
  channels.serve(remote.revokeGuest, (singerId) => lanRoom.revokeGuest(singerId));
  lanRoom.watch();
}
