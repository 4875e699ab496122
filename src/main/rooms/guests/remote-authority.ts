import type { Running } from '../../running.ts';
import type { GuestProviderCatalog } from './guest-providers.ts';
import { createRemoteQueue, type GuestServices, type RemoteQueue } from './remote-queue.ts';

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

export function createRemoteAuthority(
  running: Running,
  services: GuestServices,
  providers: GuestProviderCatalog,
): RemoteAuthority {
  let queue: RemoteQueue | null = null;
  let hasFailed = false;
  const rooms = new Set<() => void>();

  const tell = (room: () => void) => {
    try {
      room();
    } catch (error) {
      running.reportFault(error);
    }
  };
  const fail = () => {
    hasFailed = true;
    for (const room of [...rooms]) tell(room);
  };

  return {
    getAuthority() {
      running.store.assertRemoteQueueAvailable();
      queue ??= running.store.openRemoteQueue(
        (store) => createRemoteQueue(store, running, services, providers),
        running.install,
        fail,
      );
      return queue;
    },
    onFailure(callback) {
      if (hasFailed) {
        tell(callback);
        return () => {};
      }
      rooms.add(callback);
      return () => void rooms.delete(callback);
    },
  };
}
