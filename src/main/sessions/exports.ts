/** History and playlists written to files for others. */
export interface Exports {
  /** False: something still has to be cleaned up. */
  shutdown(): Promise<boolean>;
}

export const absentExports: Exports = { shutdown: async () => true };
