import { randomUUID } from 'node:crypto';
import type { Settings } from '../../domain/settings/settings.ts';
import { isVersionAllowed } from '../../domain/show/allowed-versions.ts';
import { applyCommand } from '../../domain/show/apply-command.ts';
import type { CommandOf } from '../../domain/show/commands.ts';
import { orderedFuture } from '../../domain/show/ordered-future.ts';
import { requestAvailable } from '../../domain/show/singer-availability.ts';
import { stagedRequest } from '../../domain/show/staged-request.ts';
import type { ShowState } from '../../domain/show/state.ts';

/**
 * The show with the next song staged: the first whose singers are there and that may be played. While no song is
 * active its file must be there too, and a staged song without one gives way. The same show when nothing changes.
 */
export function stageNextApproved(
  state: ShowState,
  settings: Settings,
  now: number,
  isMediaReady: (versionId: string) => boolean,
): ShowState {
  const isReady = (versionId: string) => state.playback !== null || isMediaReady(versionId);
  const staged = stagedRequest(state);
  const held = staged?.status === 'staged' ? staged : null;
  if (held && isReady(held.versionId)) return state;

  const next = orderedFuture(state, settings.rotationMode, now).find(
    (request) =>
      request.status === 'accepted' &&
      requestAvailable(state, request, now) &&
      isVersionAllowed(state, request.versionId, settings) &&
      isReady(request.versionId),
  );
  if (!next) return state;
  const released = held ? apply(state, { type: 'release' }, settings, now) : state;
  return (released && apply(released, { type: 'stage', requestId: next.id }, settings, now)) ?? state;
}

function apply(
  state: ShowState,
  command: CommandOf<'stage' | 'release'>,
  settings: Settings,
  now: number,
): ShowState | null {
  const { showId, hostEpoch, revision } = state;
  const actor = { role: 'host', id: 'automatic-stage' } as const;
  const envelope = { commandId: randomUUID(), showId, hostEpoch, expectedRevision: revision, actor, command };
  const { state: next, outcome } = applyCommand(state, envelope, settings, now);
  return outcome.ok ? next : null;
}
