/** The conversion of CD+G, LRC and ZIP pairs into videos. */
export interface LyricPairImport {
  readonly present: boolean;
  /** Aborts the conversion and resolves when it has ended. */
  shutdown(): Promise<void>;
}

export const absentLyricPairImport: LyricPairImport = { present: false, async shutdown() {} };
