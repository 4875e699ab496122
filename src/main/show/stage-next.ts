import type { Settings } from '../../domain/settings/settings.ts';
import { NO_MISSING_SONGS, turnObstacle } from '../../domain/show/coming-up.ts';
import type { CommandActor } from '../../domain/show/commands.ts';
import { orderedFuture } from '../../domain/show/ordered-future.ts';
import { stagedRequest } from '../../domain/show/staged-request.ts';
import type { ShowState } from '../../domain/show/state.ts';
import { applyCommands } from './apply-commands.ts';

const actor: CommandActor = { role: 'host', id: 'automatic-stage' };

/**
 * The show with the next song staged: the first whose singers are there and that may be played. While no song is
 * active its file must be there too, and a staged song without one gives way. The same show when nothing changes.
 * `missingSongs` are known to lack theirs: a whole queue isn't looked for on the disk at each change.
 */
export function stageNextApproved(
  state: ShowState,
  settings: Settings,
  now: number,
  isMediaReady: (versionId: string) => boolean,
  missingSongs: ReadonlySet<string>,
): ShowState {
  const isReady = (versionId: string) => state.playback !== null || isMediaReady(versionId);
  const missing = state.playback ? NO_MISSING_SONGS : missingSongs;
  const staged = stagedRequest(state);
  const held = staged?.status === 'staged' ? staged : null;
  if (held && isReady(held.versionId)) return state;

  const next = orderedFuture(state, settings.rotationMode, now).find(
    (request) =>
      request.status === 'accepted' &&
      turnObstacle(state, settings, now, missing, request) === null &&
      isReady(request.versionId),
  );
  if (!next) return state;
  const release = { actor, command: { type: 'release' } } as const;
  const stage = { actor, command: { type: 'stage', requestId: next.id } } as const;
  const ports = { settings, nowMs: now, history: null, localRecordingFor: null };
  const { state: changed, outcome } = applyCommands(state, held ? [release, stage] : [stage], ports);
  return outcome.ok ? changed : state;
}
