import { displayBridge } from '../../bridges/display-bridge.ts';
import type { Running } from '../running.ts';
import type { Services } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';

/** What the singer display's page tells. */
export function hearSingerDisplay(
  channels: WindowChannels,
  running: Running,
  { showAutomation }: Readonly<Services>,
  markReady: () => void,
): void {
  channels.hearSingerDisplay(displayBridge.ready, () => {
    if (running.shuttingDown) return;
    markReady();
    running.publishDisplay();
    showAutomation.changed();
  });
}
