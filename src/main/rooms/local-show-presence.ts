/** Tells the presence service that a show is running, when the host agreed. */
export interface LocalShowPresence {
  /** No song is active any more. */
  stopShow(): void;
  /** Null: nothing is under way. Otherwise it settles with the last message and never fails. */
  shutdown(): Promise<void> | null;
}

export const absentLocalShowPresence: LocalShowPresence = { stopShow() {}, shutdown: () => null };
