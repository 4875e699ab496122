import { nextSingerReturnAt } from '../../domain/show/singer-availability.ts';
import type { Running } from '../running.ts';

const LONGEST_TIMER_MS = 2 ** 31 - 1;

export interface AvailabilityDeadline {
  /** To be called after each change of the show, and whenever the time may have jumped. */
  refresh(): void;
}

export function createAvailabilityDeadline(running: Running): AvailabilityDeadline {
  let timer: NodeJS.Timeout | null = null;
  return {
    refresh() {
      if (timer) clearTimeout(timer);
      timer = null;
      const now = Date.now();
      const returnAt = nextSingerReturnAt(running.state.singers, now);
      if (returnAt === null) return;
      timer = setTimeout(running.broadcast, Math.min(Math.max(returnAt - now, 1), LONGEST_TIMER_MS)).unref();
    },
  };
}
