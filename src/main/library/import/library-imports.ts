/** The one import of songs that can run. */
export interface LibraryImports {
  readonly present: boolean;
  /** Cancels the running import and resolves when it has ended. */
  shutdown(): Promise<void>;
}

export const absentLibraryImports: LibraryImports = { present: false, async shutdown() {} };
