import { byId } from '../../domain/show/keyed-lists.ts';
import { LONGEST_ABSENCE_MS, nextSingerReturnAt, timedSingerReturnAt } from '../../domain/show/singer-availability.ts';
import type { Running } from '../running.ts';
import { PassingTimes } from './passing-times.ts';

const LONGEST_TIMER_MS = 2 ** 31 - 1;

/** Singers who are away for some minutes come back when these have passed, also when the clock is set back meanwhile. */
export interface AvailabilityDeadline {
  /** To be called after each change of the show, and whenever the time may have jumped. */
  refresh(): void;
}

export function createAvailabilityDeadline(running: Running): AvailabilityDeadline {
  const times = new PassingTimes();
  let timer: NodeJS.Timeout | null = null;

  const correct = () => {
    const { state } = running;
    const corrected = state.singers.flatMap((singer) => {
      const returnAt = timedSingerReturnAt(singer.unavailableUntilMs);
      const end = returnAt && times.corrected(singer.id, returnAt, LONGEST_ABSENCE_MS);
      // Whoever is back stays here, wherever the clock is set later.
      const unavailableUntilMs = end <= Date.now() && times.isOver(singer.id) ? 0 : end;
      return unavailableUntilMs === returnAt ? [] : [{ ...singer, unavailableUntilMs }];
    });
    if (corrected.length === 0) return;
    const next = { ...state, singers: byId.replace(state.singers, corrected) };
    running.store.goOnFrom(next);
    running.installShowState(next);
  };

  return {
    refresh() {
      correct();
      if (timer) clearTimeout(timer);
      timer = null;
      const now = Date.now();
      const returnAt = nextSingerReturnAt(running.state.singers, now);
      if (returnAt === null) return;
      timer = setTimeout(running.broadcast, Math.min(Math.max(returnAt - now, 1), LONGEST_TIMER_MS)).unref();
    },
  };
}
