import { desktopUpdates } from '../../bridges/desktop-updates.ts';
import type { Uses } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';

export function serveDesktopUpdates(channels: WindowChannels, services: Uses<'desktopUpdates'>): void {
  const updates = services.desktopUpdates;
  channels.serve(desktopUpdates.desktopUpdateStatus, () => updates.status);
  channels.serve(desktopUpdates.checkDesktopUpdate, () => updates.check(true));
  channels.serve(desktopUpdates.downloadDesktopUpdate, updates.download);
  channels.serve(desktopUpdates.installDesktopUpdate, updates.upgradeNow);
  channels.serve(desktopUpdates.revealDesktopUpdate, updates.reveal);
}
