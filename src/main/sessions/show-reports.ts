/** What was sung at each show, for the host's reports. Nothing here fails: the show goes on without them. */
export interface ShowReports {
  /** The player tells where it is in the song that is on. */
  observe(position: number): void;
  /** The song doesn't simply go on: it was paused, stopped or sought in. */
  resetObservation(): void;
  /** Ends the current report. */
  finish(): void;
  shutdown(): void;
}

export const absentShowReports: ShowReports = { observe() {}, resetObservation() {}, finish() {}, shutdown() {} };
