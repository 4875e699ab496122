import type { PointsLedger, ShowState } from '../../domain/show/state.ts';

const NONE: readonly never[] = [];

export type HostView = (state: ShowState) => ShowState;

/**
 * The show without what only the rules need: no window reads it, and it grows all night. What is the same in the show
 * is the same in its view, so that it doesn't travel again.
 */
export function createHostView(): HostView {
  let points: PointsLedger | undefined;
  let pointsView: PointsLedger | undefined;
  return (state) => {
    if (state.points !== points) {
      points = state.points;
      pointsView = points && { ...points, receipts: NONE, performances: NONE, queueAwards: NONE, queueFacts: NONE };
    }
    return { ...state, receipts: NONE, usedGenerationIds: NONE, ...(pointsView && { points: pointsView }) };
  };
}
