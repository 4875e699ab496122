/*
 * Answers the bridge's update calls from the one update service; download, install and reveal are
 * handed over as bare functions, so they can't count on the service as `this`.
 */
import type { desktopUpdates } from '../../bridges/desktop-updates.ts';
import type { Answers } from '../../bridges/members.ts';
import type { Uses } from '../services.ts';

export function desktopUpdatesAnswers(services: Uses<'desktopUpdates'>): Answers<typeof desktopUpdates> {
  const updates = services.desktopUpdates;
  return {
    desktopUpdateStatus: () => updates.status,
    checkDesktopUpdate: () => updates.check(true),
    downloadDesktopUpdate: updates.download,
    installDesktopUpdate: updates.upgradeNow,
    revealDesktopUpdate: updates.reveal,
  };
}
