import { localControl as channels } from '../../bridges/local-control.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';
import { createCliInstallation } from './cli-installation/cli-installation.ts';

export function serveLocalControl(
  windows: WindowChannels,
  running: Running,
  { documentation, localControl }: Uses<'documentation' | 'localControl'>,
): void {
  const installation = createCliInstallation(running);
  windows.answer('host', channels, {
    getLocalControlStatus: () => localControl.status,
    showControlDocumentation: () => documentation.open('local-control'),
    installControlCli: installation.install,
    showControlCli: installation.show,
  });
}
