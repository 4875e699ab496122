/** Where the current song stands. */
export interface PlaybackTimeline {
  readonly seeking: boolean;
  /** Resolves when no seek is under way. */
  waitForSeek(): Promise<void>;
  /** Tells the host window. */
  publish(): void;
}

export const absentPlaybackTimeline: PlaybackTimeline = {
  seeking: false,
  async waitForSeek() {},
  publish() {},
};
