import type { AppWindow } from '../../platform/platform.ts';
import type { Running } from '../running.ts';

/** Loads the page of a display, also one that was lost. A window that gets none goes, too. */
export async function loadDisplay(running: Running, window: AppWindow): Promise<void> {
  try {
    await window.load();
  } catch (error) {
    if (!running.shuttingDown) running.reportFault(error);
    await window.destroy();
  }
}
