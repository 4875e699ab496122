import type { ShortcutMap } from '../domain/settings/shortcuts.ts';

/** The whole wanted picture of the singer display. */
export interface DisplayState {
  readonly playback: null;
  readonly next: readonly string[];
  /** As a data URL. */
  readonly logo: string | null;
  readonly shortcuts: ShortcutMap;
  readonly bumperVolume: number;
  readonly applauseVolume: number;
}
