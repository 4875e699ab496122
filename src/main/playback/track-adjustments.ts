/** Key and tempo of the current song. */
export interface TrackAdjustments {
  /** The singer display's page is gone. */
  outputLost(): void;
}

export const absentTrackAdjustments: TrackAdjustments = { outputLost() {} };
