import type { AppWindow } from '../../platform/platform.ts';

/** Whole shows saved as files, and shows restored from them. */
export interface SessionFiles {
  readonly present: boolean;
  /** Opens a session file that was given to the application. */
  open(file: string, owner: AppWindow): void;
  /** The host is being asked for a session to load; null: not now. It never fails. */
  readonly loading: Promise<void> | null;
  readonly restorePending: boolean;
  /** Puts the restored show in the place of the current one, which `closeCurrent` closes, and asks for a relaunch. */
  finishRestore(closeCurrent: () => void): Promise<void>;
  /** Quitting went wrong: the current show stays, and the host is told. */
  discardRestore(): Promise<void>;
  readonly needsShutdownWait: boolean;
  /** False: something still has to be cleaned up. */
  shutdown(): Promise<boolean>;
}

export const absentSessionFiles: SessionFiles = {
  present: false,
  open() {},
  loading: null,
  restorePending: false,
  async finishRestore() {},
  async discardRestore() {},
  needsShutdownWait: false,
  shutdown: async () => true,
};
