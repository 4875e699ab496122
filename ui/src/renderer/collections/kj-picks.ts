import { KJ_PICKS_ID } from '../../../../src/domain/library/collections.ts';
import { derived } from '../../components/live-record.ts';
import type { Host } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';

/** The host's favourites, by version id. */
export const kjPicks = derived(
  ({ collections }: HostState) => [collections.items],
  (items): ReadonlySet<string> =>
    new Set(items.filter(({ playlistId }) => playlistId === KJ_PICKS_ID).map(({ versionId }) => versionId)),
);

export async function toggleKjPick({ bridge, state, notices }: Host, versionId: string): Promise<void> {
  if (state.current.kjPicksChanging) return;
  const type = kjPicks(state.current).has(versionId) ? 'remove' : 'add';
  state.change({ kjPicksChanging: true });
  try {
    state.change({ collections: await bridge.mutateCollections({ type, playlistId: KJ_PICKS_ID, versionId }) });
    notices.dismiss();
  } catch (error) {
    notices.show((error instanceof Error && error.message) || 'Could not update KJ Picks.', 'error');
  } finally {
    state.change({ kjPicksChanging: false });
  }
}
