import { randomUUID } from 'node:crypto';
import type { Settings } from '../../domain/settings/settings.ts';
import { applyCommand, type CommandResult } from '../../domain/show/apply-command.ts';
import type {
  CommandActor,
  CommandEnvelope,
  LocalRecordingLookup,
  LostSongLookup,
  SongHistoryLookup,
} from '../../domain/show/commands.ts';
import type { ShowState } from '../../domain/show/state.ts';

/**
 * A command and who gives it. Somebody outside also says which show they saw, and by an id of their own gets the first
 * answer again when they repeat themselves. What is left out is a new id, and the show as it is.
 */
export type GivenCommand = Pick<CommandEnvelope, 'actor' | 'command'> & Partial<CommandEnvelope>;

export interface CommandPorts {
  readonly settings: Settings;
  readonly nowMs: number;
  readonly history: SongHistoryLookup | null;
  readonly localRecordingFor: LocalRecordingLookup | null;
  readonly isLost: LostSongLookup | null;
}

export const HOST: CommandActor = { role: 'host', id: 'host' };

/**
 * What commands make of a show, each following on the one before it. Of several, all take effect or none: then the show
 * is the very one that was given.
 */
export function applyCommands(
  before: ShowState,
  commands: readonly GivenCommand[],
  { settings, nowMs, history, localRecordingFor, isLost }: CommandPorts,
): CommandResult {
  const { showId, hostEpoch, revision } = before;
  let result: CommandResult = { state: before, outcome: { ok: true, revision } };
  for (const given of commands) {
    const { state, outcome } = result;
    // Not the revision of the show: a repeated command is answered as it was then, and so is the one that follows it.
    const expectedRevision = outcome.revision;
    const envelope = { commandId: randomUUID(), showId, hostEpoch, expectedRevision, ...given };
    result = applyCommand(state, envelope, settings, nowMs, history, localRecordingFor, isLost);
    if (!result.outcome.ok && commands.length > 1) return { state: before, outcome: { ...result.outcome, revision } };
  }
  return result;
}
