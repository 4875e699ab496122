import type { Running } from '../running.ts';
import { warnHost } from '../windows/host-warning.ts';

/** The singers see and hear nothing any more: a song that plays is paused, and the host is told why. */
export function loseSingerOutput(running: Running): void {
  if (!pauseForOutputLoss(running)) return;
  warnHost(
    running,
    'Singer display closed',
    'Playback was paused. Reopen the Singer display and resume when you are ready.',
  );
}

/** True when a song was paused. */
export function pauseForOutputLoss(running: Running): boolean {
  if (running.shuttingDown || running.state.playback?.status !== 'playing') return false;
  try {
    return running.perform({ type: 'pause' }, 'host').ok;
  } catch (error) {
    running.reportFault(error);
    return false;
  }
}
