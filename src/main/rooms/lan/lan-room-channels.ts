/*
 * Passes the host page's calls about the local network room on to the room service. Building the
 * answers also starts the service's regular look at what changes by itself.
 */
import type { lanRoom as channel } from '../../../bridges/lan-room.ts';
import type { Answers } from '../../../bridges/members.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';

export function lanRoomAnswers(running: Running, { lanRoom }: Uses<'lanRoom'>): Answers<typeof channel> {
  lanRoom.watch();
  return {
    remote: {
      status: () => lanRoom.status(),
      chooseCertificate: () => lanRoom.select('certificate'),
      choosePrivateKey: () => lanRoom.select('privateKey'),
      openLan: (settings) => lanRoom.open(settings),
      closeRoom: () => lanRoom.close(),
      createInvitation: (seconds) => lanRoom.createInvitation(seconds),
      // Without a current invitation this throws before the clipboard is touched, so its content
      // stays.
      copyInvitation: () => running.desktop.clipboard.writeText(lanRoom.invitationLink()),
      revokeInvitations: () => lanRoom.revokeInvitations(),
      revokeGuest: (singerId) => lanRoom.revokeGuest(singerId),
    },
  };
}
