import type { DesktopUpdateMode } from '../../domain/settings/vocabularies.ts';

/** New releases of the application. */
export interface DesktopUpdates {
  readonly present: boolean;
  setMode(mode: DesktopUpdateMode): void;
  check(): Promise<void>;
  /** The check after the start, with its question to the host. */
  checkAtStart(): Promise<void>;
  readonly canApplyOnQuit: boolean;
  applyOnQuit(): Promise<void>;
}

export const absentDesktopUpdates: DesktopUpdates = {
  present: false,
  setMode() {},
  async check() {},
  async checkAtStart() {},
  canApplyOnQuit: false,
  async applyOnQuit() {},
};
