import type { AppWindow } from '../../platform/platform.ts';

/** Whole shows saved as files, and shows restored from them. */
export interface SessionFiles {
  readonly present: boolean;
  /** Opens a session file that was given to the application. */
  open(file: string, owner: AppWindow): void;
  /** Resolves when nothing is saved, and nobody is asked, any more. False: something still has to be cleaned up. */
  shutdown(): Promise<boolean>;
}

export const absentSessionFiles: SessionFiles = { present: false, open() {}, shutdown: async () => true };
