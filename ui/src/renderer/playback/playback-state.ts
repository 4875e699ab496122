import type { TimelineSnapshot } from '../../../../src/bridges/playback.ts';

export interface PlaybackState {
  /** Null while nothing is known of the song that plays. Moves in steps: for estimates, not for a clock. */
  readonly timeline: TimelineSnapshot | null;
  /** Play or Pause was pressed and is not answered yet. */
  readonly playPauseRunning: boolean;
  /** From 0 to 1, while it is being saved; null: the one of the preferences counts. */
  readonly wantedVolume: number | null;
}

export const INITIAL_PLAYBACK_STATE: PlaybackState = { timeline: null, playPauseRunning: false, wantedVolume: null };
