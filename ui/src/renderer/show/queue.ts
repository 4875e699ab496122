import { isVersionAllowed, visibleVersions } from '../../../../src/domain/show/allowed-versions.ts';
import { orderedFuture } from '../../../../src/domain/show/ordered-future.ts';
import type { QueueRequest } from '../../../../src/domain/show/state.ts';
import type { LibraryVersion } from '../../../../src/domain/songs/library-version.ts';
import { derived } from '../../components/live-record.ts';
import type { HostState } from '../host/host-state.ts';

const NONE: readonly never[] = [];

/** The waiting requests in the order in which they will be sung. */
export const orderedQueue = derived(
  ({ show, settings, now }: HostState) => [show, settings.rotationMode, now],
  (show, mode, now) => (show ? orderedFuture(show, mode, now) : NONE),
);

export const selectedRequest = derived(
  (state: HostState) => [orderedQueue(state), state.selectedRequestId],
  (queue, id) => queue.find((request) => request.id === id) ?? null,
);

export const pendingRequests = derived(
  ({ show }: HostState) => [show?.requests],
  (requests = NONE) => requests.filter((request) => request.status === 'pending'),
);

/** It stands first in the queue. */
export const stagedRequest = (state: HostState): QueueRequest | null =>
  (state.show?.stagedRequestId && orderedQueue(state).find(({ id }) => id === state.show?.stagedRequestId)) || null;

/** The songs that may be queued now: neither the show's policy nor a blacklist is against them. */
export const allowedLibrary = ({ show, settings }: HostState): readonly LibraryVersion[] =>
  show ? visibleVersions(show, settings) : NONE;

export function isSongAllowed({ show, settings }: Pick<HostState, 'show' | 'settings'>, versionId: string): boolean {
  return show !== null && isVersionAllowed(show, versionId, settings);
}
