import { displayBridge } from '../../bridges/display-bridge.ts';
import type { DisplayState } from '../../bridges/display-state.ts';
import type { Running } from '../running.ts';
import type { Services } from '../services.ts';

/** Computes what the displays show anew each time, so that a message that was missed is made good by the next. */
export function createDisplayPublication(running: Running, services: Readonly<Services>): () => void {
  return () => {
    services.karaokeProviders.publishMix();
    if (running.shuttingDown) return;
    running.tellSingerDisplay(displayBridge.subscribe, displayState(running));
    services.queueDisplay.publish();
    running.refreshMenu();
  };
}

function displayState({ settings, shortcuts, displayLogo }: Running): DisplayState {
  const { showDisplayLogo, masterVolume, applauseVolume } = settings;
  return {
    playback: null,
    next: [],
    logo: showDisplayLogo ? displayLogo : null,
    shortcuts,
    bumperVolume: masterVolume,
    applauseVolume: masterVolume * applauseVolume,
  };
}

/** The last that a display hears: nothing to see, nothing to hear. */
export function blankDisplayState({ shortcuts }: Running): DisplayState {
  return { playback: null, next: [], logo: null, shortcuts, bumperVolume: 0, applauseVolume: 0 };
}
