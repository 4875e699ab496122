import type { RemoteQueue } from './remote-queue.ts';

/** Gives the rooms the one queue of their guests. */
export interface RemoteAuthority {
  /** Opened when the first room asks for it. Fails with its sentence. */
  getAuthority(): RemoteQueue;
  /**
   * `callback` hears that guests may not change the show any more until the next start, at once when it has happened
   * already. It has to cut its room off before anything else. Gives what takes it back.
   */
  onFailure(callback: () => void): () => void;
}
