/*
 * Works out whose turn it is, then carries that out as commands in the host's role, a release and
 * a stage that count together or not at all.
 */
import { NO_MISSING_SONGS } from '../../domain/show/coming-up.ts';
import type { CommandActor } from '../../domain/show/commands.ts';
import type { ShowState } from '../../domain/show/state.ts';
import { type Readiness, turnToStage } from '../playback/passed-over.ts';
import { applyCommands } from './apply-commands.ts';

const actor: CommandActor = { role: 'host', id: 'automatic-stage' };

/** While a song is active nobody needs his own yet. */
const IN_GOOD_TIME = { isReady: () => true, missingSongs: NO_MISSING_SONGS, passedOver: new Set<string>() };

/** The show with the next song staged. The same show when nothing changes. */
export function stageNextApproved(state: ShowState, readiness: Readiness): ShowState {
  const { settings, now } = readiness;
  // Spread last, IN_GOOD_TIME replaces the given answers while a song plays; settings and time
  // stay.
  const next = turnToStage(state, state.playback ? { ...readiness, ...IN_GOOD_TIME } : readiness);
  if (!next || next.id === state.stagedRequestId) return state;
  const release = { actor, command: { type: 'release' } } as const;
  const stage = { actor, command: { type: 'stage', requestId: next.id } } as const;
  const ports = { settings, nowMs: now, history: null, localRecordingFor: null, isLost: null };
  // An occupied stage is released first.
  const commands = state.stagedRequestId === null ? [stage] : [release, stage];
  const { state: changed, outcome } = applyCommands(state, commands, ports);
  // If staging is refused after the release, the old show is kept, so the stage isn't left empty.
  return outcome.ok ? changed : state;
}
