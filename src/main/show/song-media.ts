import { existsSync } from 'node:fs';
import { byId } from '../../domain/show/keyed-lists.ts';
import { performersOf } from '../../domain/show/request-status.ts';
import { stagedRequest } from '../../domain/show/staged-request.ts';
import type { QueueRequest, ShowState } from '../../domain/show/state.ts';
import type { LibraryVersion } from '../../domain/songs/library-version.ts';
import type { PlayCommand } from '../playback/playback-start.ts';
import type { Running } from '../running.ts';

/** The version's media is on this computer. */
export function isMediaReady({ store }: Pick<Running, 'store'>, versionId: string): boolean {
  const media = store.media(versionId);
  return media !== null && existsSync(media.path);
}

/** Recordings that only their provider's player may play. */
export function needsProvider({ source }: LibraryVersion): boolean {
  return source !== undefined && source.provider !== 'youtube';
}

export function activeRequest({ playback, requests }: ShowState): QueueRequest | null {
  return (playback && byId.find(requests, playback.requestId)) ?? null;
}

/** Empty: the request has no singer yet. */
export function singersOf({ singers }: ShowState, request: QueueRequest): string {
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
  const request = command.type === 'start' ? stagedRequest(state) : activeRequest(state);
  return request ? { requestId: request.id, versionId: request.versionId } : null;
}
