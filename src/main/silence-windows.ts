import { displayBridge } from '../bridges/display-bridge.ts';
import { blankDisplayState } from './displays/display-publication.ts';
import type { Running } from './running.ts';
import type { RunningParts } from './running-parts.ts';

/** The room sees and hears nothing of what the application still has to end. */
export function silenceWindows({ desktop }: RunningParts, running: Running): void {
  for (const window of desktop?.windows() ?? []) {
    // One without a page makes no sound.
    Promise.try(window.silence).catch(() => {});
  }
  if (running.displayReady) running.tellSingerDisplay(displayBridge.subscribe, blankDisplayState(running));
}
