import type { TimelineSnapshot } from '../../../../src/bridges/playback.ts';
import { EMPTY_TRACK_ADJUSTMENTS, type TrackAdjustmentSnapshot } from '../../../../src/bridges/track-adjustments.ts';

export interface PlaybackState {
  /** Null while nothing is known of the song that plays. Moves in steps: for estimates, not for a clock. */
  readonly timeline: TimelineSnapshot | null;
  /** As last told; `shownAdjustments` are those of the song on stage. */
  readonly trackAdjustments: TrackAdjustmentSnapshot;
  /** The next song starts by itself after the pause. */
  readonly advances: boolean;
  /** Its generation plays while the drive with it doesn't answer. */
  readonly hangingSong: string | null;
  /** Play or Pause was pressed and is not answered yet. */
  readonly playPauseRunning: boolean;
  /** When somebody else has paused or stopped the song, as `performance.now()`. */
  readonly silencedAt: number;
  /** When the song that plays has begun by itself, as `performance.now()`. */
  readonly begunAt: number;
  /** The end of the last pause in which Play was pressed too early, as `Date.now()`. */
  readonly waitedUntil: number;
  /** From 0 to 1, while it is being saved; null: the one of the preferences counts. */
  readonly wantedVolume: number | null;
}

export const INITIAL_PLAYBACK_STATE: PlaybackState = {
  timeline: null,
  trackAdjustments: EMPTY_TRACK_ADJUSTMENTS,
  advances: false,
  hangingSong: null,
  playPauseRunning: false,
  silencedAt: Number.NEGATIVE_INFINITY,
  begunAt: Number.NEGATIVE_INFINITY,
  waitedUntil: 0,
  wantedVolume: null,
};
