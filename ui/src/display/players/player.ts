import type { DisplayErrorCode } from '../../../../src/bridges/display-event.ts';
import type { DisplayPlayback } from '../../../../src/bridges/display-state.ts';
import type { SoundTarget } from '../audio-output-router.ts';

/** Plays one song for one performance. It begins where the song was left, paused and muted. */
export interface Player extends SoundTarget {
  /** In seconds. */
  readonly position: number;
  /** Null: not known yet. */
  readonly duration: number | null;
  readonly isSeekable: boolean;
  /** Volumes and backdrop become at once what the host wants now. */
  adjust(playback: DisplayPlayback): void;
  /** From where it is, or from just before its end. Fails with a `PlayerFailure`, unless it is paused meanwhile. */
  play(): Promise<void>;
  /** False: it can't get there. */
  seek(position: number): Promise<boolean>;
  /** The pitch stays. False: it can't. */
  changeTempo(rate: number): boolean;
  /** The system may have moved what is heard to another output. */
  returnToOutput(): void;
  /** Nothing is seen, heard or kept of it any more. */
  release(): void;
}

/** What a player tells by itself. */
export interface PlayerListener {
  /** The song goes on. */
  moved(): void;
  /** More is known of it, or it is elsewhere. */
  changed(): void;
  paused(): void;
  ended(): void;
  failed(code: DisplayErrorCode): void;
  /** The song itself is fine. */
  outputFailed(): void;
}

export class PlayerFailure extends Error {
  readonly code: DisplayErrorCode;

  constructor(code: DisplayErrorCode, cause: unknown = null) {
    super(`The song can't be played: ${code}`, { cause });
    this.code = code;
  }
}

/** A player that starts at its very end hangs, or begins the song again. */
const SHORTEST_REST_SECONDS = 0.05;

export function latestStart(duration: number): number {
  return Math.max(0, duration - SHORTEST_REST_SECONDS);
}
