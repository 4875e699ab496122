import { remoteHostController as channel } from '../../../bridges/remote-host-controller.ts';
import type { Uses } from '../../services.ts';
import type { WindowChannels } from '../../window-channels.ts';

export function serveRemoteController(channels: WindowChannels, { remoteController }: Uses<'remoteController'>): void {
  channels.answer('host', channel, {
    remoteHostController: {
      status: () => remoteController.status(),
      setCredentials: (input) => remoteController.setCredentials(input),
      chooseFile: (kind) => remoteController.chooseFile(kind),
      start: (input) => remoteController.start(input),
      stop: () => remoteController.stop(),
      open: () => remoteController.openPage(),
    },
  });
}
