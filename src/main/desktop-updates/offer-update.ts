/*
 * Tells the host about a release and acts on the button he picks. The question needs the mode
 * 'notify', an available release, an open window and no shutdown under way. As the answer can take
 * any length of time, the shutdown is looked at again before anything follows.
 */
import { reasonOf } from '../../shared/failure.ts';
import { SHORT_NAME } from '../../shared/product-names.ts';
import { releasePage } from '../deployment.ts';
import type { Running } from '../running.ts';
import { warning } from '../windows/host-warning.ts';
import type { MelvaneDesktopUpdates } from './melvane-desktop-updates.ts';

/** Asks the host about a release that was found, if he wants to be asked. */
export async function offerUpdate(
  running: Running,
  { status, mode }: MelvaneDesktopUpdates,
  upgradeNow: () => Promise<void>,
): Promise<void> {
  if (status.phase !== 'available' || mode !== 'notify' || running.shuttingDown || !running.hostWindow) return;
  // The list varies, so the answer is looked up in it by its label: 'View Release' is 0 for a ZIP
  // and 1 where 'Upgrade Now' comes first.
  const buttons = [...(status.installable ? ['Upgrade Now'] : []), 'View Release', 'Later'];
  const later = buttons.length - 1;
  const answer = await running.askHost({
    kind: 'information',
    picture: null,
    title: 'Melvane Update Available',
    message: `${SHORT_NAME} ${status.version} is available.`,
    detail: '',
    buttons,
    default: later,
    cancel: later,
  });
  if (running.shuttingDown) return;
  const page = releasePage(running.deployment);
  if (buttons[answer] === 'View Release' && page) return running.desktop.programs.openAddress(page);
  if (buttons[answer] !== 'Upgrade Now') return;
  try {
    await upgradeNow();
  } catch (error) {
    // The window may have gone during the upgrade, and then there is nowhere to show the failure.
    if (!running.hostWindow) return;
    const failure = warning(reasonOf(error) || 'The upgrade could not start.', '');
    await running.askHost({ ...failure, title: 'Upgrade Melvane' });
  }
}
