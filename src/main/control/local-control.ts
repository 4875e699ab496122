/** The interface for scripts and the command-line tool on this computer. */
export interface LocalControl {
  /** Starts or stops it as the preferences say; fails with its sentence when it can't start. */
  reconcile(): Promise<void>;
  /** Fails when work of its clients remains. */
  shutdown(): Promise<void>;
}

export const absentLocalControl: LocalControl = { async reconcile() {}, async shutdown() {} };
