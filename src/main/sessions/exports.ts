/** History and playlists written to files for others. */
export interface Exports {
  readonly needsShutdownWait: boolean;
  /** False: something still has to be cleaned up. */
  shutdown(): Promise<boolean>;
}

export const absentExports: Exports = { needsShutdownWait: false, shutdown: async () => true };
