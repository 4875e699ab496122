/** The interface for scripts and the command-line tool on this computer. */
export interface LocalControl {
  /** A server exists, in whatever state. */
  readonly present: boolean;
  /** Starts or stops it as the preferences say; fails with its sentence when it can't start. */
  reconcile(): Promise<void>;
  /** Fails when work of its clients remains. */
  stop(): Promise<void>;
}

export const absentLocalControl: LocalControl = { present: false, async reconcile() {}, async stop() {} };
