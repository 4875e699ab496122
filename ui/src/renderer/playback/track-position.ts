import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import type { TimelineSnapshot } from '../../../../src/bridges/playback.ts';
import { createLiveRecord, type LiveRecord } from '../../components/live-record.ts';
import { watchTimeline } from './watch-timeline.ts';

/** Where the song is, and where the host wants it. */
export interface TrackPosition {
  /** Null until something is known of this song. */
  readonly timeline: TimelineSnapshot | null;
  /** Where the host holds the slider, in seconds; null: it follows the song. */
  readonly held: number | null;
  /** Where the song is being sent to; null: nowhere. */
  readonly seekingTo: number | null;
  readonly error: string;
}

export interface FollowedTrack {
  readonly position: LiveRecord<TrackPosition>;
  /** Until the returned function is called. */
  follow(): () => void;
  hold(seconds: number): void;
  release(): void;
  /** Lets go of the slider, too. Only while `canMove`. */
  seek(seconds: number): Promise<void>;
}

export const canMove = ({ timeline, seekingTo }: TrackPosition): boolean =>
  timeline?.seekable === true && !timeline.seeking && seekingTo === null;

/** One performance; null: nothing plays. Whatever comes too late for it changes nothing that is still shown. */
export function createFollowedTrack(bridge: HostBridge, generation: string | null): FollowedTrack {
  const position = createLiveRecord<TrackPosition>({ timeline: null, held: null, seekingTo: null, error: '' });
  const take = (timeline: TimelineSnapshot) =>
    position.change({ timeline: timeline.generation === generation ? timeline : null });
  return {
    position,
    follow() {
      if (generation === null) return () => {};
      return watchTimeline(bridge, take, () => position.change({ error: 'Playback position is unavailable.' }));
    },
    hold: (held) => position.change({ held }),
    release: () => position.change({ held: null }),
    async seek(seconds) {
      if (generation === null) return;
      const duration = position.current.timeline?.duration ?? 0;
      const target = Math.max(0, Math.min(duration, seconds));
      position.change({ held: null, seekingTo: target, error: '' });
      try {
        const reply = await bridge.seek({ generation, position: target });
        if (!reply.ok) position.change({ error: reply.error });
      } catch {
        position.change({ error: 'Could not seek this track. Check the player and try again.' });
      }
      position.change({ seekingTo: null });
    },
  };
}
