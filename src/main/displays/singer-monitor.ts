import { join } from 'node:path';
import type { AppWindow, Monitor } from '../../platform/platform.ts';
import type { Running } from '../running.ts';
import { selectSingerDisplay } from './display-monitor.ts';
import { readDisplayPlacement, writeDisplayPlacement } from './display-placement.ts';

/** Where the singers look: the application finds their monitor again, also after a restart. */
export interface SingerMonitor {
  /** When the host isn't asked. Null: there is no monitor. */
  find(hostWindow: AppWindow): Monitor | null;
  /** Does nothing with the only monitor that there is: the next time there may be a projector. */
  remember(monitor: Monitor): void;
}

export function createSingerMonitor({ profileFolder, desktop }: Running): SingerMonitor {
  const file = join(profileFolder, 'singer-display-placement.json');
  /** Undefined: the file wasn't read yet. */
  let remembered: number | null | undefined;
  return {
    find(hostWindow) {
      if (remembered === undefined) remembered = readDisplayPlacement(file)?.displayId ?? null;
      return selectSingerDisplay(desktop.monitors.all(), hostWindow.bounds(), remembered);
    },
    remember({ id }) {
      if (desktop.monitors.all().length < 2) return;
      remembered = id;
      try {
        writeDisplayPlacement(file, { displayId: id });
      } catch {
        console.warn('Could not save singer display placement. The current display is still available.');
      }
    },
  };
}
