import type { Running } from '../running.ts';
import { warnHost } from '../windows/host-warning.ts';

/** Says why. `isBack`: the display opened again by itself. */
export function tellOfPause(running: Running, isBack: boolean): void {
  const [message, detail] = isBack
    ? ['Singer display restarted', 'Playback was paused. Resume when you are ready.']
    : ['Singer display closed', 'Playback was paused. Reopen the Singer display and resume when you are ready.'];
  warnHost(running, message, detail);
}

/** The singers see and hear nothing any more: a song that plays is paused. True: one was. */
export function pauseForOutputLoss(running: Running): boolean {
  if (running.shuttingDown || running.state.playback?.status !== 'playing') return false;
  try {
    return running.perform({ type: 'pause' }, 'host').ok;
  } catch (error) {
    running.reportFault(error);
    return false;
  }
}
