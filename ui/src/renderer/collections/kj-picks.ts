/*
 * Keeps track of which songs are the host's picks and changes them. The set of ids is derived from
 * the stored collections, so a star changes only when the bridge has answered with new
 * collections. A single flag in the host state lets one change run at a time.
 */
import { KJ_PICKS_ID } from '../../../../src/domain/library/collections.ts';
import { resultIdentity, type SearchResultRow, selectionOf } from '../../../../src/domain/library/result-row.ts';
import { derived } from '../../components/live-record.ts';
import type { Host } from '../host/host.ts';
import type { HostState } from '../host/host-state.ts';

/** The host's favourites, by version id. */
export const kjPicks = derived(
  ({ collections }: HostState) => [collections.items],
  (items): ReadonlySet<string> =>
    new Set(items.filter(({ playlistId }) => playlistId === KJ_PICKS_ID).map(({ versionId }) => versionId)),
);

/** A song that was found elsewhere comes into the library with its star. */
export async function toggleKjPick({ bridge, state, notices }: Host, row: SearchResultRow): Promise<void> {
  if (state.current.kjPicksChanging) return;
  const { id: versionId } = row;
  // Decides the way taken below: with a selection the song is saved and starred in one request,
  // without one its present star decides between add and remove.
  const found = selectionOf(row);
  const type = kjPicks(state.current).has(versionId) ? 'remove' : 'add';
  state.change({ kjPicksChanging: true });
  try {
    const collections = found
      ? await bridge.saveDiscoveredKjPick(found)
      : await bridge.mutateCollections({ type, playlistId: KJ_PICKS_ID, versionId });
    state.change({ collections });
    notices.dismiss();
    // Checked after the wait, so the selection isn't taken away from a song that the host has
    // chosen meanwhile.
    if (found && state.current.selectedResultId === versionId) selectSaved(state, row);
  } catch (error) {
    // An error without a message, or a thrown value that is no Error, gets the general text.
    notices.show((error instanceof Error && error.message) || 'Could not update KJ Picks.', 'error');
  } finally {
    // Also after a failure; otherwise the guard at the top would turn away every later change.
    state.change({ kjPicksChanging: false });
  }
}

/** In the library the same song has another id. */
function selectSaved(state: Host['state'], row: SearchResultRow): void {
  // Matched by identity, as the ids differ. Of several matches the last is taken; with none, the
  // selection stays where it was.
  const saved = state.current.show?.versions.findLast((version) => resultIdentity(version) === resultIdentity(row));
  if (saved) state.change({ selectedResultId: saved.id });
}
