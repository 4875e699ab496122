import type { TimelineSnapshot } from '../page-bridge.ts';

export interface PlaybackState {
  /** Null while nothing is known of the song that plays. Moves in steps: for estimates, not for a clock. */
  readonly timeline: TimelineSnapshot | null;
  /** Play or Pause was pressed and is not answered yet. */
  readonly playPauseRunning: boolean;
}

export const INITIAL_PLAYBACK_STATE: PlaybackState = { timeline: null, playPauseRunning: false };
