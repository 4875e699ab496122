/** The host's subscriptions: accounts, searches and the preparation of their recordings. */
export interface KaraokeProviders {
  /** Its catalog may be searched. */
  readonly karaFunConnected: boolean;
  /** Signs in again with what was saved; nobody waits for it. */
  restoreSignIns(): void;
  /** Results that are already shown can no longer be requested. */
  invalidateSearches(): void;
  /** Tells the host window of the vocal mix of the current song. */
  publishMix(): void;
  /** Resolves when no recording is being prepared any more. What was saved of the sign-ins stays. */
  shutdown(): Promise<void>;
}

export const absentKaraokeProviders: KaraokeProviders = {
  karaFunConnected: false,
  restoreSignIns() {},
  invalidateSearches() {},
  publishMix() {},
  async shutdown() {},
};
