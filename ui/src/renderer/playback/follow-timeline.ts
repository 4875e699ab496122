/*
 * Copies the timeline of the song on stage into the host state, but lets through only snapshots
 * that differ in more than a small move of the position. The generation id is what a watch depends
 * on, so each song starts again from null.
 */
import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import type { TimelineSnapshot } from '../../../../src/bridges/playback.ts';
import { follow, type LiveRecord } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';
import { watchTimeline } from './watch-timeline.ts';

const STEP_SECONDS = 15;

/** Keeps a timeline that moves in steps, so that what is estimated from it isn't worked out several times a second. */
export function followTimeline(bridge: HostBridge, state: LiveRecord<HostState>): void {
  follow(
    state,
    ({ show }) => [show?.playback?.generationId ?? null],
    () => {
      // Otherwise the last song's position would stand for the new one until its first snapshot
      // comes.
      state.change({ timeline: null });
      const take = (timeline: TimelineSnapshot) => {
        const held = state.current.timeline;
        if (!(held && isSameStep(held, timeline))) state.change({ timeline });
      };
      return watchTimeline(bridge, take, () => {});
    },
  );
}

function isSameStep(held: TimelineSnapshot, next: TimelineSnapshot): boolean {
  // 14.9 and 15 seconds lie in steps 0 and 1, so the change is passed on; 15 and 29.9 share step
  // 1.
  const stepOf = ({ position }: TimelineSnapshot) => Math.floor(position / STEP_SECONDS);
  return (
    held.generation === next.generation &&
    held.duration === next.duration &&
    held.seekable === next.seekable &&
    held.seeking === next.seeking &&
    stepOf(held) === stepOf(next)
  );
}
