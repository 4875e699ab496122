import type { Running } from '../running.ts';
import { PassingTimes } from '../show/passing-times.ts';

const LOOK_EVERY_MS = 250;

/** The pause never takes longer than the host has set, also when the clock is set back. */
export interface PauseBetweenSongs {
  /** To be called after each change of the show. */
  refresh(): void;
}

export function createPauseBetweenSongs(running: Running): PauseBetweenSongs {
  const times = new PassingTimes();
  let looking: NodeJS.Timeout | null = null;

  /** True when the pause was moved. */
  const correct = () => {
    const { nextStartAtMs = 0 } = running.state;
    const corrected = times.corrected('pause', nextStartAtMs, running.settings.pauseIntervalSeconds * 1000);
    if (corrected === nextStartAtMs) return false;
    const state = { ...running.state, nextStartAtMs: corrected };
    running.store.goOnFrom(state);
    running.installShowState(state);
    return true;
  };

  /** Also when the pause is over: a clock that is set back would begin it anew. */
  const look = () => {
    if (correct()) running.broadcast();
  };

  return {
    refresh() {
      correct();
      const { playback, nextStartAtMs = 0 } = running.state;
      if (looking) clearInterval(looking);
      looking = playback || nextStartAtMs === 0 ? null : setInterval(look, LOOK_EVERY_MS).unref();
    },
  };
}
