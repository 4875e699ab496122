import { byId } from '../../../../src/domain/show/keyed-lists.ts';
import type { QueueRequest, ShowState } from '../../../../src/domain/show/state.ts';

export interface RequestDescription {
  /** Both names of a duet. */
  readonly singer: string;
  readonly title: string;
  /** May be empty. */
  readonly artist: string;
}

export function describeRequest(show: ShowState, request: QueueRequest): RequestDescription {
  const version = byId.find(show.versions, request.versionId);
  return {
    singer: singerLabel(show, request),
    title: version?.title ?? 'Unknown song',
    artist: version?.artist ?? '',
  };
}

export function singerLabel(show: ShowState, { singerId, coSingerId }: QueueRequest): string {
  const nameOf = (id: string) => byId.find(show.singers, id)?.name ?? 'Unknown singer';
  if (singerId === null) return 'Unassigned';
  return coSingerId ? `${nameOf(singerId)} & ${nameOf(coSingerId)}` : nameOf(singerId);
}
