import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import {
  type AdjustmentState,
  EMPTY_TRACK_ADJUSTMENTS,
  type TrackAdjustmentSnapshot,
} from '../../../../src/bridges/track-adjustments.ts';
import { TRACK_ADJUSTMENT_LIMITS } from '../../../../src/shared/track-adjustments.ts';
import { derived, type LiveRecord } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';

export function followTrackAdjustments(bridge: HostBridge, state: LiveRecord<HostState>): void {
  // The first answer may come too late to count.
  let answerCounts = true;
  bridge.onTrackAdjustments((trackAdjustments) => {
    answerCounts = false;
    state.change({ trackAdjustments });
  });
  bridge.getTrackAdjustments().then(
    (trackAdjustments) => answerCounts && state.change({ trackAdjustments }),
    () => {},
  );
}

const checking = (value: number): AdjustmentState => ({
  state: 'checking',
  value,
  target: null,
  reason: 'Checking what this recording supports…',
});
const CHECKING: TrackAdjustmentSnapshot = {
  ...EMPTY_TRACK_ADJUSTMENTS,
  key: checking(TRACK_ADJUSTMENT_LIMITS.key.original),
  tempo: checking(TRACK_ADJUSTMENT_LIMITS.tempo.original),
};

/** Of the song that the window shows on stage: what is known of the one before says nothing about it. */
export const shownAdjustments = derived(
  ({ show, trackAdjustments }: HostState) => [show?.playback?.generationId ?? null, trackAdjustments],
  (generation, adjustments): TrackAdjustmentSnapshot => {
    if (adjustments.generation === generation) return adjustments;
    return generation === null ? EMPTY_TRACK_ADJUSTMENTS : CHECKING;
  },
);

/** Percent; null while the player has not confirmed it. */
export function confirmedTempo(state: HostState): number | null {
  const { tempo } = shownAdjustments(state);
  return tempo.state === 'ready' || tempo.state === 'unavailable' ? tempo.value : null;
}
