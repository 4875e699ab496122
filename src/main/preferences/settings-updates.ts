import type { ShowState } from '../../domain/show/state.ts';
import { inTurn } from '../../shared/in-turn.ts';

/**
 * Changes of the preferences, one after another: each starts from what the one before has left, also when that failed.
 * An operation must not wait for another that it has put into the queue itself: both would wait forever.
 */
export class SettingsUpdateQueue {
  readonly run = inTurn();
}

/**
 * Writes preferences that change what clients may see of the show. They follow its revision, so that rises first, and
 * stays risen when the write fails.
 */
export function saveWithDiscoveryRevision<T>(
  state: ShowState,
  saveState: (state: ShowState) => void,
  setState: (state: ShowState) => void,
  writeSettings: () => T,
  notifyFailure: () => void,
): T {
  const next = { ...state, revision: state.revision + 1 };
  saveState(next);
  setState(next);
  try {
    return writeSettings();
  } catch (error) {
    try {
      notifyFailure();
    } catch {
      // The failed write is what the host must hear of.
    }
    throw error;
  }
}
