import { join } from 'node:path';
import type { AppWindow, Screen } from '../../platform/platform.ts';
import type { Running } from '../running.ts';
import { readDisplayPlacement, writeDisplayPlacement } from './display-placement.ts';
import { selectSingerDisplay } from './display-screen.ts';

/** Where the singers look: the application finds their screen again, also after a restart. */
export interface SingerScreen {
  /** When the host isn't asked. Null: there is no screen. */
  find(hostWindow: AppWindow): Screen | null;
  /** Does nothing with the only screen that there is: the next time there may be a projector. */
  remember(screen: Screen): void;
}

export function createSingerScreen({ profileFolder, desktop }: Running): SingerScreen {
  const file = join(profileFolder, 'singer-display-placement.json');
  /** Undefined: the file wasn't read yet. */
  let remembered: number | null | undefined;
  return {
    find(hostWindow) {
      remembered ??= readDisplayPlacement(file)?.displayId ?? null;
      return selectSingerDisplay(desktop.screens.all(), hostWindow.bounds(), remembered);
    },
    remember({ id }) {
      if (desktop.screens.all().length < 2) return;
      remembered = id;
      try {
        writeDisplayPlacement(file, { displayId: id });
      } catch {
        console.warn('Could not save singer display placement. The current display is still available.');
      }
    },
  };
}
