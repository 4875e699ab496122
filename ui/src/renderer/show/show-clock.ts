/*
 * Writes the present time to the host's state at a steady pace until the last awaited moment has
 * come, then ends its own timer. The moment is worked out from the next start and the singers'
 * returns that `follow` picks from the state.
 */
import { timedSingerReturnAt } from '../../../../src/domain/show/singer-availability.ts';
import { follow, type LiveRecord } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';

const TICK_MS = 250;

/** Keeps `now` moving while the next start or a singer's return lies ahead. */
export function followShowClock(state: LiveRecord<HostState>): () => void {
  return follow(
    state,
    ({ show }) => [show?.nextStartAtMs, show?.singers],
    ([nextStartAtMs = 0, singers = []]) => {
      // The latest moment wins: with a start at 10,000 and a return at 40,000 the clock runs on to
      // 40,000. With neither, the target is 0 and the first tick ends it.
      const target = singers.reduce(
        (latest, singer) => Math.max(latest, timedSingerReturnAt(singer.unavailableUntilMs)),
        nextStartAtMs,
      );
      const tick = () => {
        state.change({ now: Date.now() });
        if (state.current.now >= target) clearInterval(ticking);
      };
      // Has to stand before the first `tick()`, which may already clear `ticking`.
      const ticking = setInterval(tick, TICK_MS);
      tick();
      return () => clearInterval(ticking);
    },
  );
}
