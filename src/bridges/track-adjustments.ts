import type { AdjustmentKind } from '../shared/track-adjustments.ts';
import { listener, request } from './members.ts';

export interface AdjustmentState {
  /** Only when it is "ready" can it be changed. */
  readonly state: 'empty' | 'unavailable' | 'checking' | 'applying' | 'unconfirmed' | 'ready';
  /** As the player last confirmed it. */
  readonly value: number;
  /** What the player was asked for and has not confirmed; null: nothing. */
  readonly target: number | null;
  /** One sentence for the host; empty: there is nothing to say. */
  readonly reason: string;
}

/** Key and tempo of the song on stage. */
export interface TrackAdjustmentSnapshot {
  /** Null: no song is active. */
  readonly generation: string | null;
  readonly trackTitle: string;
  readonly artist: string;
  readonly singer: string;
  readonly canSaveForSinger: boolean;
  readonly key: AdjustmentState;
  readonly tempo: AdjustmentState;
}

interface Selection {
  /** Of the song that the host sees. */
  readonly generation: string;
  readonly kind: AdjustmentKind;
}

export const EMPTY_TRACK_ADJUSTMENTS: TrackAdjustmentSnapshot = {
  generation: null,
  trackTitle: '',
  artist: '',
  singer: '',
  canSaveForSinger: false,
  key: { state: 'empty', value: 0, target: null, reason: 'Load a song to adjust its key.' },
  tempo: { state: 'empty', value: 100, target: null, reason: 'Load a song to adjust its tempo.' },
};

export const trackAdjustments = {
  getTrackAdjustments: request<readonly [], TrackAdjustmentSnapshot>('host:get-track-adjustments'),
  applyTrackAdjustment: request<readonly [Selection & { readonly value: number }], void>('host:apply-track-adjustment'),
  saveTrackAdjustment: request<readonly [Selection & { readonly scope: 'track' | 'singer' }], void>(
    'host:save-track-adjustment',
  ),
  /** Asks the player once more. */
  checkTrackAdjustment: request<readonly [Selection], void>('host:check-track-adjustment'),
  onTrackAdjustments: listener<readonly [adjustments: TrackAdjustmentSnapshot]>('host:track-adjustments'),
};
