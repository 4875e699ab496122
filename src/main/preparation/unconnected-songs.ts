import type { SongProgress } from '../../bridges/preparation.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { SongSupplier } from './song-supplier.ts';

export const NOT_CONNECTED = 'Playback is not connected for this service.';
const WAITING: SongProgress = { phase: 'waiting', received: 0, total: null, failure: null };

/** Songs of a service that nothing is connected to. Where no account is needed, those that were saved play. */
export function unconnectedSongs(needsRight: boolean): SongSupplier {
  return {
    needsRight,
    obstacle: (_, isHere) => (isHere && !needsRight ? null : NOT_CONNECTED),
    prepare() {
      throw new Refusal(NOT_CONNECTED);
    },
    async idle() {},
    async authorise() {
      if (needsRight) throw new Refusal(NOT_CONNECTED);
      return null;
    },
    progress: () => WAITING,
    follow() {},
  };
}
