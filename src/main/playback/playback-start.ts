import type { OutputRecovery } from '../../bridges/display-event.ts';
import type { HostActionResult } from '../../bridges/show.ts';
import type { CommandOf } from '../../domain/show/commands.ts';
import { refused } from '../show/failure-answer.ts';

/** Everything that makes the singer display play. */
export type PlayCommand =
  { readonly type: 'start'; readonly generationId: string } | { readonly type: 'resume' } | CommandOf<'playNow'>;

export interface PlayWish {
  readonly command: PlayCommand;
  /** The failure of the sound output that the host saw when he pressed Play; null: none. */
  readonly recovery: OutputRecovery | null;
  /** Holds while the transport action that asks still counts; null: none does. */
  readonly transportCurrent: (() => boolean) | null;
  /** Holds while the show wants to go on by itself; null: the host asks. */
  readonly automaticCurrent: (() => boolean) | null;
}

/** Starting and resuming songs: one transition at a time. */
export interface PlaybackStart {
  play(wish: PlayWish): Promise<HostActionResult>;
  start(): Promise<HostActionResult>;
  resume(): Promise<HostActionResult>;
  /** A start that still waits gives up. */
  cancelPending(): void;
  /** No song is active any more: what was granted for it no longer holds. */
  songEnded(): void;
  shutdown(): void;
}

const unavailable = async (): Promise<HostActionResult> => refused('Songs can’t be played yet.');

export const absentPlaybackStart: PlaybackStart = {
  play: unavailable,
  start: unavailable,
  resume: unavailable,
  cancelPending() {},
  songEnded() {},
  shutdown() {},
};
