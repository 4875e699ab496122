import { isUpcoming } from '../../../../../src/domain/show/request-status.ts';
import type { GuestCatalogItem, GuestRequestRow } from '../../../../../src/remote/guest-records.ts';
import type { SingerView } from './singer-view.ts';
import { songKey } from './song-list.ts';

/** A request that the room has taken, whatever version it has chosen for it. */
export interface TakenRequest {
  /** The id of the request ends with it. */
  readonly commandId: string;
  /** Of the show since then. */
  readonly revision: number;
}

type WaitingRequests = ReadonlyMap<string, GuestRequestRow>;

/** The guest's requests that are still to be sung, by the id of their version and by the key of the song that he pressed. */
export function waitingRequests({ snapshot, taken }: SingerView): WaitingRequests {
  const waiting = new Map<string, GuestRequestRow>();
  if (!snapshot) return waiting;
  const upcoming = snapshot.requests.filter(({ status }) => isUpcoming(status));
  for (const [song, { commandId, revision }] of taken) {
    const request = upcoming.find(({ id }) => id.endsWith(commandId));
    if (request) waiting.set(song, request);
    // The news of it got lost.
    else if (snapshot.revision < revision) waiting.set(song, { id: commandId, versionId: song, status: 'pending' });
  }
  for (const request of upcoming) waiting.set(request.versionId, request);
  return waiting;
}

export function requestOf(song: GuestCatalogItem, waiting: WaitingRequests): GuestRequestRow | undefined {
  return waiting.get(song.id) ?? waiting.get(songKey(song));
}
