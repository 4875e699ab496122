import type { LibraryFileResult } from '../../bridges/library.ts';
import type { AppWindow } from '../../platform/platform.ts';
import type { UnderWay } from '../under-way.ts';
import type { LibraryRunning } from './library-running.ts';

/** Relinking and removing wait for the host, and meanwhile everything else goes on: one of them runs at a time. */
export class LibraryOperations {
  readonly #running: LibraryRunning;
  readonly #underWay: UnderWay;

  constructor(running: LibraryRunning, underWay: UnderWay) {
    this.#running = running;
    this.#underWay = underWay;
  }

  /** The window to ask in; null when nothing can start now. */
  get window(): AppWindow | null {
    const { shuttingDown, hostWindow } = this.#running;
    return shuttingDown || this.#underWay.has('libraryChange', 'restart') ? null : hostWindow;
  }

  /** `isCurrent` tells after each wait whether it is still the same show in the same window. */
  run<Result>(operation: (isCurrent: () => boolean) => Promise<Result>): Promise<Result> {
    const running = this.#running;
    const {
      hostWindow,
      state: { showId, hostEpoch },
    } = running;
    const isCurrent = () =>
      !running.shuttingDown &&
      !this.#underWay.has('restart') &&
      running.hostWindow === hostWindow &&
      running.state.showId === showId &&
      running.state.hostEpoch === hostEpoch;
    return this.#underWay.during('libraryChange', () => operation(isCurrent));
  }
}

export const GIVEN_UP: LibraryFileResult = { ok: true, cancelled: true };

export function refused(error: string): LibraryFileResult {
  return { ok: false, error };
}
