import { beforeAbort } from '../../shared/before-abort.ts';
import { Refusal } from '../../shared/refusal.ts';

/** Stands around work that counts only as long as something holds. */
export interface Fence {
  /** Aborted in the moment in which it falls. */
  readonly signal: AbortSignal;
  /** Throws when it has fallen. */
  check(): void;
  /** Gives what the work gives. Throws in the moment in which the fence falls, whatever the work does then. */
  wait<Result>(work: Promise<Result>): Promise<Result>;
}

/** From the wish to play to the first sound: every wait on the way ends at once when the wish no longer counts. */
export class Fences {
  readonly #standing = new Set<() => void>();

  async within<Result>(holds: () => boolean, work: (fence: Fence) => Promise<Result>): Promise<Result> {
    const fallen = new AbortController();
    const { signal } = fallen;
    const look = () => {
      if (!signal.aborted && !holds()) fallen.abort(new Refusal('Playback was cancelled.'));
    };
    const check = () => {
      look();
      signal.throwIfAborted();
    };
    const wait = async <Given>(given: Promise<Given>): Promise<Given> => {
      try {
        return await beforeAbort(given, signal);
      } finally {
        check();
      }
    };
    this.#standing.add(look);
    try {
      return await work({ signal, check, wait });
    } finally {
      this.#standing.delete(look);
    }
  }

  /** To be called whenever something changed that a fence may stand on. */
  readonly changed = (): void => {
    for (const look of this.#standing) look();
  };
}
