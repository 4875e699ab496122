import { localControl as channels } from '../../bridges/local-control.ts';
import type { Uses } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';

export function serveLocalControl(
  windows: WindowChannels,
  { documentation, localControl }: Uses<'documentation' | 'localControl'>,
): void {
  windows.answer('host', channels, {
    getLocalControlStatus: () => localControl.status,
    showControlDocumentation: () => documentation.open('local-control'),
  });
}
