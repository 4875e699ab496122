import type { TimelineSnapshot } from '../../../../src/bridges/playback.ts';
import { follow, type LiveRecord } from '../../components/live-record.ts';
import type { PageBridge } from '../page-bridge.ts';
import type { HostState } from '../shell/host-state.ts';

const STEP_SECONDS = 15;

/** Keeps a timeline that moves in steps, so that what is estimated from it isn't worked out several times a second. */
export function followTimeline(bridge: PageBridge, state: LiveRecord<HostState>): void {
  follow(
    state,
    ({ show }) => [show?.playback?.generationId ?? null],
    () => {
      let current = true;
      let pushed = false;
      state.change({ timeline: null });
      const take = (timeline: TimelineSnapshot) => {
        const held = state.current.timeline;
        if (current && !(held && isSameStep(held, timeline))) state.change({ timeline });
      };
      const unsubscribe = bridge.onTimeline((timeline) => {
        pushed = true;
        take(timeline);
      });
      bridge.getTimeline().then(
        (timeline) => pushed || take(timeline),
        () => {},
      );
      return () => {
        current = false;
        unsubscribe();
      };
    },
  );
}

function isSameStep(held: TimelineSnapshot, next: TimelineSnapshot): boolean {
  const stepOf = ({ position }: TimelineSnapshot) => Math.floor(position / STEP_SECONDS);
  return (
    held.generation === next.generation &&
    held.duration === next.duration &&
    held.seekable === next.seekable &&
    held.seeking === next.seeking &&
    stepOf(held) === stepOf(next)
  );
}
