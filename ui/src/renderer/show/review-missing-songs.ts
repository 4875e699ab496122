import type { HostBridge } from '../../../../src/bridges/host-bridge.ts';
import type { MissingSongStatus } from '../../../../src/domain/songs/missing-song.ts';
import type { MissingSongReview } from '../../../../src/domain/songs/missing-song-review.ts';
import { createLiveRecord, type LiveRecord } from '../../components/live-record.ts';

export interface MissingSongReviewState {
  /** Null until they have come. */
  readonly items: readonly MissingSongReview[] | null;
  /** Empty: nothing went wrong. */
  readonly error: string;
  /** The one whose status is being changed. */
  readonly updatingId: string | null;
}

export interface MissingSongReviewing {
  readonly state: LiveRecord<MissingSongReviewState>;
  /** Loads them and keeps them current until the returned function is called. */
  follow(): () => void;
  /** One change at a time. */
  setStatus(item: MissingSongReview, next: MissingSongStatus): Promise<void>;
}

export function reviewMissingSongs(bridge: HostBridge): MissingSongReviewing {
  const { getMissingSongReviews, setMissingSongStatus, onMissingSongReviews } = bridge;
  const state = createLiveRecord<MissingSongReviewState>({ items: null, error: '', updatingId: null });
  let pushes = 0;

  /** An answer that a push overtook is older than what is shown. */
  const load = async () => {
    const before = pushes;
    const items = await getMissingSongReviews();
    if (before === pushes) state.change({ items });
  };
  return {
    state,
    follow() {
      const end = onMissingSongReviews((items) => {
        pushes += 1;
        state.change({ items, error: '' });
      });
      const before = pushes;
      load().catch(() => {
        if (before === pushes) state.change({ error: 'Could not load song requests.' });
      });
      return end;
    },
    async setStatus({ id, status }, next) {
      if (state.current.updatingId !== null || status === next) return;
      state.change({ updatingId: id, error: '' });
      try {
        const changed = await setMissingSongStatus(id, status, next);
        await load();
        if (!changed) state.change({ error: 'This request changed. Review its current status and try again.' });
      } catch {
        state.change({ error: 'Could not update the request. Please try again.' });
      } finally {
        state.change({ updatingId: null });
      }
    },
  };
}
