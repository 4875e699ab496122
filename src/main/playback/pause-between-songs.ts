import type { Running } from '../running.ts';

const LOOK_EVERY_MS = 250;
/** Clocks are always corrected by a little. */
const TOLERANCE_MS = 1000;

/**
 * The show keeps the end of the pause as a time of the clock. When the clock was corrected since, that may lie hours
 * ahead: it is moved, so that the pause never takes longer than the host has set.
 */
export interface PauseBetweenSongs {
  /** To be called after each change of the show. */
  refresh(): void;
}

export function createPauseBetweenSongs(running: Running): PauseBetweenSongs {
  let followed = 0;
  /** By the time that has passed, which no correction touches. */
  let endsAt = 0;
  let looking: NodeJS.Timeout | null = null;

  const byClock = () => (running.state.nextStartAtMs ?? 0) - Date.now();
  const passing = () => Math.max(0, endsAt - performance.now());
  const isCorrected = () => byClock() > passing() + TOLERANCE_MS;

  /** Also when the pause is over: a corrected clock would begin it anew. */
  const look = () => {
    if (isCorrected()) running.broadcast();
  };

  return {
    refresh() {
      const { nextStartAtMs = 0 } = running.state;
      if (nextStartAtMs !== followed) {
        endsAt = performance.now() + Math.min(byClock(), running.settings.pauseIntervalSeconds * 1000);
        followed = nextStartAtMs;
      }
      if (isCorrected()) {
        followed = Date.now() + Math.round(passing());
        const corrected = { ...running.state, nextStartAtMs: followed };
        running.store.goOnFrom(corrected);
        running.installShowState(corrected);
      }
      if (looking) clearInterval(looking);
      looking = running.state.playback || followed === 0 ? null : setInterval(look, LOOK_EVERY_MS).unref();
    },
  };
}
