import type { SongProgress } from '../../bridges/preparation.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { SongSuppliers } from './song-preparation.ts';
import { NOT_CONNECTED, type SongSupplier } from './song-supplier.ts';

const WAITING: SongProgress = { phase: 'waiting', received: 0, total: null, failure: null };

/** Songs of a service that nothing is connected to. Where no account is needed, those that were saved play. */
function unconnectedSongs(needsRight: boolean): SongSupplier {
  return {
    needsRight,
    obstacle: (_, isHere) => (isHere && !needsRight ? null : NOT_CONNECTED),
    delay: () => null,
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

/** For tests, which put their own in the place of some. */
export const UNCONNECTED: SongSuppliers = {
  youtube: unconnectedSongs(false),
  karafun: unconnectedSongs(true),
  partytyme: unconnectedSongs(true),
};
