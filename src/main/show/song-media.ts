/*
 * Reads from the show which request is playing, who sings it, and what a command would play,
 * without changing anything.
 */
import { byId } from '../../domain/show/keyed-lists.ts';
import { performersOf } from '../../domain/show/request-status.ts';
import { stagedRequest } from '../../domain/show/staged-request.ts';
import type { QueueRequest, ShowState } from '../../domain/show/state.ts';
import type { PlayCommand } from '../playback/playback-start.ts';

export function activeRequest({ playback, requests }: ShowState): QueueRequest | null {
  return (playback && byId.find(requests, playback.requestId)) ?? null;
}

/** Empty: the request has no singer yet. */
export function singersOf({ singers }: ShowState, request: QueueRequest): string {
  // A singer who is no longer in the list is left out without a gap: Ana and Bo give "Ana & Bo",
  // and Ana alone gives "Ana".
  return performersOf(request)
    .flatMap((id) => byId.find(singers, id)?.name ?? [])
    .join(' & ');
}

export interface Selection {
  /** Null: the request is only made by the command. */
  readonly requestId: string | null;
  readonly versionId: string;
}

/** What a command would play now. */
export function selectionOf(state: ShowState, command: PlayCommand): Selection | null {
  if (command.type === 'playNow') return { requestId: null, versionId: command.versionId };
  // A start takes the staged request, and the other commands go on with the one that is playing.
  const request = command.type === 'start' ? stagedRequest(state) : activeRequest(state);
  return request ? { requestId: request.id, versionId: request.versionId } : null;
}
