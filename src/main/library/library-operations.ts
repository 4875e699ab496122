import type { LibraryFileResult } from '../../bridges/library.ts';
import type { AppWindow } from '../../platform/platform.ts';
import type { Services } from '../services.ts';
import type { LibraryRunning } from './library-running.ts';

export type LibraryServices = Pick<Services, 'playbackStart' | 'sessionFiles' | 'lyricPairImport'>;

/** Relinking and removing wait for the host, and meanwhile everything else goes on: one of them runs at a time. */
export class LibraryOperations {
  readonly #running: LibraryRunning;
  readonly #services: Readonly<LibraryServices>;
  #isBusy = false;

  constructor(running: LibraryRunning, services: Readonly<LibraryServices>) {
    this.#running = running;
    this.#services = services;
  }

  get busy(): boolean {
    return this.#isBusy;
  }

  /** The window to ask in; null when nothing can start now. */
  get window(): AppWindow | null {
    const { shuttingDown, hostWindow } = this.#running;
    return shuttingDown || this.#isBusy || this.#services.sessionFiles.restorePending ? null : hostWindow;
  }

  /** `isCurrent` tells after each wait whether it is still the same show in the same window. */
  async run<Result>(operation: (isCurrent: () => boolean) => Promise<Result>): Promise<Result> {
    const running = this.#running;
    const {
      hostWindow,
      state: { showId, hostEpoch },
    } = running;
    this.#isBusy = true;
    try {
      return await operation(
        () =>
          !running.shuttingDown &&
          !this.#services.sessionFiles.restorePending &&
          running.hostWindow === hostWindow &&
          running.state.showId === showId &&
          running.state.hostEpoch === hostEpoch,
      );
    } finally {
      this.#isBusy = false;
    }
  }
}

export const CANCELLED: LibraryFileResult = { ok: true, cancelled: true };

export function refused(error: string): LibraryFileResult {
  return { ok: false, error };
}
