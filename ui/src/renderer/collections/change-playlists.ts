import { useState } from 'react';
import type { PlaylistAction } from '../../../../src/domain/library/collections.ts';
import { failureText } from '../host/action-runner.ts';
import { type Host, useHost, useHostState } from '../host/host.ts';
import { isBusy } from '../host/host-state.ts';

/** False: it was refused, and the host has been told why. */
export async function changePlaylists({ bridge, state, notices }: Host, action: PlaylistAction): Promise<boolean> {
  try {
    state.change({ collections: await bridge.mutateCollections(action) });
    notices.dismiss();
    return true;
  } catch (error) {
    notices.show(failureText(error), 'error');
    return false;
  }
}

export interface PlaylistChanges {
  /** Another action is running, or one of these changes. */
  readonly locked: boolean;
  readonly changing: boolean;
  /** False also while it is locked. */
  change(action: PlaylistAction): Promise<boolean>;
}

/** One change after the other. */
export function usePlaylistChanges(): PlaylistChanges {
  const host = useHost();
  const busy = useHostState(isBusy);
  const [changing, setChanging] = useState(false);
  const locked = busy || changing;
  return {
    locked,
    changing,
    async change(action) {
      if (locked) return false;
      setChanging(true);
      const isDone = await changePlaylists(host, action);
      setChanging(false);
      return isDone;
    },
  };
}
