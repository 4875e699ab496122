import type { MissingSongInput, MissingSongStatus } from './missing-song.ts';

/** A song that a guest or the host misses in the library. */
export interface MissingSongRequest extends MissingSongInput {
  readonly id: string;
  /** ISO time. */
  readonly createdAt: string;
}

export interface MissingSongReview extends MissingSongRequest {
  readonly status: MissingSongStatus;
  /** ISO time; null while the host has not looked at it. */
  readonly updatedAt: string | null;
}
