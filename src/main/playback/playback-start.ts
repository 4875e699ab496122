import type { HostActionResult } from '../../bridges/show.ts';

/** Starting and resuming songs: one transition at a time. */
export interface PlaybackStart {
  /** A start, or a change of the sound output, is under way. */
  readonly inTransition: boolean;
  /** Marks a transition until the returned function is called. */
  beginTransition(): () => void;
  /** An action of the host's transport controls runs. */
  readonly transportBusy: boolean;
  start(): Promise<HostActionResult>;
  resume(): Promise<HostActionResult>;
  /** A start that still waits gives up. */
  cancelPending(): void;
  /** No song is active any more: what was granted for it no longer holds. */
  songEnded(): void;
}

const unavailable = async (): Promise<HostActionResult> => ({ ok: false, error: 'Songs can’t be played yet.' });

export const absentPlaybackStart: PlaybackStart = {
  inTransition: false,
  beginTransition: () => () => {},
  transportBusy: false,
  start: unavailable,
  resume: unavailable,
  cancelPending() {},
  songEnded() {},
};
