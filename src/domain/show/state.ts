/*
 * Holds the types of a show and of all that is stored with it: singers, songs, requests, playback,
 * points and command receipts. Records refer to each other by id, so a request names its singers
 * and its version, while playback and `stagedRequestId` name a request. `validState` checks that
 * these references and the statuses agree, which the types alone can't express.
 */
import type { LibraryVersion } from '../songs/library-version.ts';

/** As a singer's `unavailableUntilMs`: away until the host returns the singer. */
export const SINGER_ON_HOLD = Number.MAX_SAFE_INTEGER;

export interface Singer {
  readonly id: string;
  readonly name: string;
  /**
   * True after removal. The record stays in the list, because completed requests may still name
   * it.
   */
  readonly archived?: boolean;
  /**
   * Compared with the clock in milliseconds: the singer is back once that time is reached. 0
   * therefore means here.
   */
  readonly unavailableUntilMs?: number;
}

/**
 * The type below is derived from this list, so a new status is added here only.
 */
export const REQUEST_STATUSES = [
  'pending',
  'accepted',
  'staged',
  'playing',
  'completed',
  'skipped',
  'removed',
  'rejected',
  'withdrawn',
] as const;

export type RequestStatus = (typeof REQUEST_STATUSES)[number];

export interface QueueRequest {
  readonly id: string;
  /** Null: a song the host plays without a singer. */
  readonly singerId: string | null;
  /**
   * Differs from `singerId`, and must be null or absent when `singerId` is null.
   */
  readonly coSingerId?: string | null;
  readonly versionId: string;
  readonly status: RequestStatus;
  readonly round: number | null;
  readonly order: number | null;
  readonly catalogRequestVideoId?: string;
}

export interface ShowPolicy {
  readonly ageRestricted: boolean;
  /**
   * Null: songs need not be on a list to be allowed.
   */
  readonly includeVersionIds: readonly string[] | null;
  readonly excludeVersionIds: readonly string[];
}

export interface ShowPlayback {
  /**
   * This request has the status "playing" even while the playback is paused; the pause is kept
   * only in `status` below.
   */
  readonly requestId: string;
  /**
   * Must also be among the show's `usedGenerationIds`.
   */
  readonly generationId: string;
  readonly status: 'playing' | 'paused';
}

export interface PointsAccount {
  readonly singerId: string;
  readonly points: number;
  /** 0 to 5. */
  readonly credits: number;
}

export interface PointsPerformance {
  readonly generationId: string;
  readonly performers: readonly string[];
  readonly eligibleListeners: readonly string[];
  readonly applauseCount: number;
  /** "host", or "singer:" and the singer's id. */
  readonly applauders: readonly string[];
  readonly singerApplause: readonly { readonly singerId: string; readonly count: number }[];
  readonly finished: boolean;
  readonly allListenerBonusAwarded?: boolean;
}

export interface RequestAward {
  readonly requestId: string;
  readonly singerId: string;
}

export interface QueueFact {
  readonly requestId: string;
  readonly everQueuedOrSung: boolean;
  readonly sungBy: readonly string[];
}

export interface PointsReceipt {
  readonly id: string;
  readonly event: string;
}

export interface PointsLedger {
  readonly version: 1;
  readonly showId: string;
  readonly accounts: readonly PointsAccount[];
  readonly performances: readonly PointsPerformance[];
  readonly receipts: readonly PointsReceipt[];
  readonly queueAwards?: readonly RequestAward[];
  readonly duetAwards?: readonly RequestAward[];
  readonly queueFacts?: readonly QueueFact[];
}

export type ShowErrorCode =
  | 'FORBIDDEN'
  | 'STALE_SHOW'
  | 'COMMAND_ID_REUSED'
  | 'REVISION_CONFLICT'
  | 'INVALID'
  | 'DUPLICATE'
  | 'INVALID_STATE'
  | 'LOCKED'
  | 'NOT_AVAILABLE'
  | 'LIMIT'
  | 'PAUSE_INTERVAL'
  | 'UNAVAILABLE'
  | 'DISABLED'
  | 'STALE_GENERATION'
  | 'CONFIRMATION_REQUIRED'
  | 'POINTS';

/**
 * Checking `ok` tells the two cases apart; the revision is there in both.
 */
export type CommandOutcome =
  | { readonly ok: true; readonly revision: number }
  | { readonly ok: false; readonly code: ShowErrorCode; readonly message: string; readonly revision: number };

export interface CommandReceipt {
  readonly id: string;
  readonly fingerprint: string;
  readonly outcome: CommandOutcome;
}

/**
 * The one record of a show. Never changed in place: a command gives a new one that shares what stayed the same. Stored
 * shows lack a new field, here as in the records inside: it is optional.
 */
export interface ShowState {
  readonly showId: string;
  readonly hostEpoch: string;
  readonly revision: number;
  readonly singers: readonly Singer[];
  readonly versions: readonly LibraryVersion[];
  readonly requests: readonly QueueRequest[];
  readonly policy: ShowPolicy;
  /**
   * At least 1 in a valid show, as is `nextOrder`.
   */
  readonly currentRound: number;
  readonly finalTurnBegun: boolean;
  readonly nextOrder: number;
  /**
   * Names the one request with the status "staged", or is null when there is none. Change both in
   * the same step, or the show is no longer valid.
   */
  readonly stagedRequestId: string | null;
  readonly playback: ShowPlayback | null;
  readonly usedGenerationIds: readonly string[];
  /**
   * Must be a request that is queued or playing, with a song the policy allows.
   */
  readonly promotedRequestId?: string | null;
  /**
   * Ids of queued or playing requests, each at most once. It needn't name all of them.
   */
  readonly manualQueueOrder?: readonly string[];
  readonly receipts: readonly CommandReceipt[];
  readonly points?: PointsLedger;
  readonly nextStartAtMs?: number;
}
