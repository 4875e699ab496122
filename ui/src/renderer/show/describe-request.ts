/*
 * Turns the ids in a queue request into the names and titles that the window shows. An id that the
 * show doesn't know gets a fixed text instead of an error, so a request can be labelled even if
 * its singer or song is gone.
 */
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

/**
 * Ana with Ben as partner gives "Ana & Ben"; Ana alone gives "Ana".
 */
export function singerLabel(show: ShowState, request: QueueRequest): string {
  const { singer, partner } = singersOf(show, request);
  return partner === null ? singer : `${singer} & ${partner}`;
}

export interface SingersOfTurn {
  readonly singer: string;
  /** Null: it is no duet. */
  readonly partner: string | null;
}

export function singersOf(show: ShowState, { singerId, coSingerId }: QueueRequest): SingersOfTurn {
  const nameOf = (id: string) => byId.find(show.singers, id)?.name ?? 'Unknown singer';
  // Checked first, so a request without a singer is "Unassigned" even if it has a coSingerId.
  if (singerId === null) return { singer: 'Unassigned', partner: null };
  return { singer: nameOf(singerId), partner: coSingerId ? nameOf(coSingerId) : null };
}
