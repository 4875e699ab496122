import type { Settings } from '../../domain/settings/settings.ts';
import { isVersionAllowed } from '../../domain/show/allowed-versions.ts';
import { singerAvailable } from '../../domain/show/singer-availability.ts';
import { stagedRequest } from '../../domain/show/staged-request.ts';
import type { ShowState } from '../../domain/show/state.ts';

/** The staged request that somebody wishes to start, as it was then. */
export interface StartIntent {
  readonly epoch: number;
  readonly requestId: string;
}

type Moment = readonly [state: ShowState, settings: Settings, now: number];

/** Remembers whether anything changed that decides which song starts next, also when it changed back. */
export interface StartIntents {
  /** To be called for every show that becomes current. */
  observe(...moment: Moment): void;
  /** Null when no request is staged or a song is active. */
  capture(...moment: Moment): StartIntent | null;
  isCurrent(intent: StartIntent | null, ...moment: Moment): boolean;
}

export function createStartIntents(): StartIntents {
  let epoch = 0;
  let last = '';

  const observe = (...moment: Moment) => {
    const key = startKey(...moment);
    if (key !== last) epoch += 1;
    last = key;
  };

  return {
    observe,
    capture(state, settings, now) {
      observe(state, settings, now);
      const staged = startableRequest(state);
      return staged ? { epoch, requestId: staged.id } : null;
    },
    isCurrent(intent, state, settings, now) {
      observe(state, settings, now);
      return intent !== null && intent.epoch === epoch && startableRequest(state)?.id === intent.requestId;
    },
  };
}

function startableRequest(state: ShowState) {
  const staged = state.playback ? null : stagedRequest(state);
  return staged?.status === 'staged' ? staged : null;
}

function startKey(state: ShowState, settings: Settings, now: number): string {
  const { showId, hostEpoch, playback } = state;
  const show = [showId, hostEpoch, playback?.generationId ?? null];
  const staged = stagedRequest(state);
  if (staged?.status !== 'staged') return JSON.stringify(show);
  const { id, versionId, singerId, coSingerId = null } = staged;
  return JSON.stringify([
    ...show,
    ...[id, versionId, singerId, coSingerId],
    singerAvailable(state, singerId, now),
    singerAvailable(state, coSingerId, now),
    isVersionAllowed(state, versionId, settings),
  ]);
}
