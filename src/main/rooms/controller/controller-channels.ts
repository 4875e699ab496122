import { remoteHostController as channel } from '../../../bridges/remote-host-controller.ts';
import type { Uses } from '../../services.ts';
import type { WindowChannels } from '../../window-channels.ts';

export function serveRemoteController(channels: WindowChannels, { remoteController }: Uses<'remoteController'>): void {
  const { remoteHostController } = channel;
  channels.serve(remoteHostController.status, () => remoteController.status());
  channels.serve(remoteHostController.setCredentials, (input) => remoteController.setCredentials(input));
  channels.serve(remoteHostController.chooseFile, (kind) => remoteController.chooseFile(kind));
  channels.serve(remoteHostController.start, (input) => remoteController.start(input));
  channels.serve(remoteHostController.stop, () => remoteController.stop());
  channels.serve(remoteHostController.open, () => remoteController.openPage());
}
