/*
 * Answers the host window's calls about the show: reading it gives the host's view, and a command
 * is checked before it is carried out.
 */
import type { Answers } from '../../bridges/members.ts';
import type { show } from '../../bridges/show.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { AvailabilityDeadline } from './availability-deadline.ts';
import type { HostView } from './host-view-of-show.ts';
import { validateCommand } from './validate-command.ts';

export function showAnswers(
  running: Running,
  { executeHostCommand }: Uses<'executeHostCommand'>,
  deadline: AvailabilityDeadline,
  hostView: HostView,
): Answers<typeof show> {
  return {
    getState: () => {
      // Before the view is made, so that the answer already has what the refresh changes.
      deadline.refresh();
      return hostView(running.state);
    },
    command: async (value) => {
      // A value that is no valid command gets an answer and isn't thrown.
      const command = validateCommand(value);
      return command ? executeHostCommand(command, false) : { ok: false, error: 'Invalid or unsupported command.' };
    },
  };
}
