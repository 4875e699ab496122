/*
 * Shows the host one button for each monitor and returns the monitor whose button was pressed. The
 * buttons stand in the order of `monitors` with "Cancel" after them, so the answer serves as an
 * index into that list.
 */
import type { Monitor } from '../../platform/platform.ts';
import type { Running } from '../running.ts';
import { warning } from '../windows/host-warning.ts';

/** Lets the host say where the singers look. Null: nowhere. */
export async function chooseMonitor(running: Running): Promise<Monitor | null> {
  const monitors = running.desktop.monitors.all();
  const answer = await running.askHost({
    kind: 'question',
    picture: null,
    title: 'Choose singer display',
    message: 'Choose the display for singers',
    detail: 'Playback will pause if this display is disconnected.',
    buttons: [...monitors.map(monitorLabel), 'Cancel'],
    default: monitors.length,
    cancel: monitors.length,
  });
  // With two monitors "Cancel" is 2, and `monitors[2]` is undefined.
  const chosen = monitors[answer];
  if (!chosen || running.shuttingDown) return null;
  // The monitor may have been unplugged while the question was open.
  if (running.desktop.monitors.all().some(({ id }) => id === chosen.id)) return chosen;
  await running.askHost(warning('That display is no longer available. Choose another display.', ''));
  return null;
}

function monitorLabel({ primary, bounds }: Monitor, index: number): string {
  return `${primary ? 'Primary' : `Display ${index + 1}`} (${bounds.width} × ${bounds.height})`;
}
