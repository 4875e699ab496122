/** Tells the presence service that a show is running, when the host agreed. */
export interface LocalShowPresence {
  /** No song is active any more. */
  stopShow(): void;
  /** Resolves with the last message. */
  shutdown(): Promise<void>;
}

export const absentLocalShowPresence: LocalShowPresence = { stopShow() {}, async shutdown() {} };
