import { randomUUID } from 'node:crypto';
import { applyCommand, type CommandResult } from '../../domain/show/apply-command.ts';
import type { ShowCommand } from '../../domain/show/commands.ts';
import type { ShowState } from '../../domain/show/state.ts';
import type { LibraryRunning } from '../library/library-running.ts';

/** What a command of the host makes of a show. It isn't saved: files and songs change in one transaction. */
export function applyHostCommand(running: LibraryRunning, state: ShowState, command: ShowCommand): CommandResult {
  const { showId, hostEpoch, revision } = state;
  const envelope = {
    commandId: randomUUID(),
    showId,
    hostEpoch,
    expectedRevision: revision,
    actor: { role: 'host' as const, id: 'host' },
    command,
  };
  return applyCommand(state, envelope, running.settings, Date.now());
}
