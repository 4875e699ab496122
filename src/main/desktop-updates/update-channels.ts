import { desktopUpdates } from '../../bridges/desktop-updates.ts';
import type { Uses } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';

export function serveDesktopUpdates(channels: WindowChannels, services: Uses<'desktopUpdates'>): void {
  const updates = services.desktopUpdates;
  channels.answer('host', desktopUpdates, {
    desktopUpdateStatus: () => updates.status,
    checkDesktopUpdate: () => updates.check(true),
    downloadDesktopUpdate: updates.download,
    installDesktopUpdate: updates.upgradeNow,
    revealDesktopUpdate: updates.reveal,
  });
}
