/** The one import of songs that can run. */
export interface LibraryImports {
  readonly present: boolean;
  /** The host is choosing what to import, or an import runs: the show can't be replaced now. */
  readonly busy: boolean;
  /** Null: none runs. */
  readonly runningJob: string | null;
  cancel(job: string): void;
  /** Resolves when the running import has ended. */
  wait(): Promise<void>;
}

export const absentLibraryImports: LibraryImports = {
  present: false,
  busy: false,
  runningJob: null,
  cancel() {},
  async wait() {},
};
