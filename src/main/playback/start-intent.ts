import { NO_MISSING_SONGS, turnObstacle } from '../../domain/show/coming-up.ts';
import { stagedRequest } from '../../domain/show/staged-request.ts';
import type { ShowState } from '../../domain/show/state.ts';
import type { Running } from '../running.ts';

/** The staged request that somebody wishes to start, as it was then. */
export interface StartIntent {
  readonly epoch: number;
  readonly requestId: string;
}

/** Remembers whether anything changed that decides which song starts next, also when it changed back. */
export interface StartIntents {
  /** To be called for every show that becomes current. */
  observe(): void;
  /** Null when no request is staged or a song is active. */
  capture(): StartIntent | null;
  isCurrent(intent: StartIntent | null): boolean;
}

export function createStartIntents(running: Running): StartIntents {
  let epoch = 0;
  let last = '';

  const observe = () => {
    const key = startKey(running);
    if (key !== last) epoch += 1;
    last = key;
  };

  return {
    observe,
    capture() {
      observe();
      const staged = startableRequest(running.state);
      return staged ? { epoch, requestId: staged.id } : null;
    },
    isCurrent(intent) {
      observe();
      return intent !== null && intent.epoch === epoch && startableRequest(running.state)?.id === intent.requestId;
    },
  };
}

function startableRequest(state: ShowState) {
  const staged = state.playback ? null : stagedRequest(state);
  return staged?.status === 'staged' ? staged : null;
}

function startKey({ state, settings }: Running): string {
  const { showId, hostEpoch, playback } = state;
  const show = [showId, hostEpoch, playback?.generationId ?? null];
  const staged = stagedRequest(state);
  if (staged?.status !== 'staged') return JSON.stringify(show);
  const { id, versionId, singerId, coSingerId = null } = staged;
  const obstacle = turnObstacle(state, settings, Date.now(), NO_MISSING_SONGS, staged);
  return JSON.stringify([...show, id, versionId, singerId, coSingerId, obstacle]);
}
