/*
 * Turns the presses on a remote controller into commands of the host, and shows the controller the
 * state it may act on. `apply` first compares the command with the show as it is now, then
 * `perform` picks the host's command for it, and the outcome is reduced to "applied", "preparing"
 * or "unavailable". A controller that acts on an outdated snapshot is turned down.
 */
import type { HostActionResult } from '../../../bridges/show.ts';
import { byId } from '../../../domain/show/keyed-lists.ts';
import type { ControllerCommand, ControllerResult } from '../../../remote/host-controller.ts';
import type { Running } from '../../running.ts';
import type { Uses } from '../../services.ts';
import type { ControllerAuthority } from './controller-sessions.ts';
import { projectHostControllerShow } from './show-for-controller.ts';

/** False while the application ends, or another show is about to take this one's place. */
export function canBeControlled(running: Running, { underWay }: Uses<'underWay'>): boolean {
  return !running.shuttingDown && !underWay.has('restart', 'sessionChoice');
}

/** The show, for whoever has signed in on a controller: what is pressed there is pressed by the host. */
export function createControlledShow(
  running: Running,
  services: Uses<'executeHostCommand' | 'preparation' | 'transportActions' | 'underWay'>,
): ControllerAuthority {
  // Null means that there was nothing to act on: no song is playing, or the request is no longer
  // pending. `apply` reports that as unavailable.
  const perform = async (command: ControllerCommand, isCurrent: () => boolean): Promise<HostActionResult | null> => {
    const { executeHostCommand, transportActions } = services;
    const { playback, requests } = running.state;
    switch (command.action) {
      case 'play-pause':
        // `isCurrent` is handed on as a function, so that the permission can be asked for again
        // later and not just at the press.
        return transportActions.playPause(isCurrent, null);
      case 'stop':
        return playback && executeHostCommand({ type: 'stop' }, false);
      case 'skip':
        return (
          playback && executeHostCommand({ type: 'skip', generationId: playback.generationId, confirmed: true }, false)
        );
      default: {
        const { action, requestId } = command;
        // Another controller or the host may have decided already; a request that was accepted
        // before must not be rejected from here.
        if (byId.find(requests, requestId)?.status !== 'pending') return null;
        return executeHostCommand({ type: action === 'approve' ? 'accept' : 'rejectRequest', requestId }, false);
      }
    }
  };

  return {
    snapshot: () =>
      projectHostControllerShow(running.state, running.settings, Date.now(), services.preparation.missingSongs),
    async apply(command, isAuthorized): Promise<ControllerResult> {
      // Evaluated anew at each call, because the sign-in can end or the show can change while a
      // command is under way. The revision isn't part of it: it is compared once, before the
      // command runs.
      const isCurrent = () =>
        isAuthorized() &&
        canBeControlled(running, services) &&
        running.state.showId === command.showId &&
        running.state.hostEpoch === command.epoch;
      const isBusy = services.underWay.has('transportAction', 'playbackTransition');
      // If the controller saw revision 7 and the show is at 8, the press was meant for a state
      // that is gone.
      if (!isCurrent() || running.state.revision !== command.revision || isBusy) return 'unavailable';
      try {
        const answer = await perform(command, isCurrent);
        if (answer?.ok) return 'applied';
        // Looked at only when the command didn't succeed: a success counts as applied whatever
        // else the answer says.
        return answer?.preparing ? 'preparing' : 'unavailable';
      } catch (error) {
        // The host's side gets the error itself; the controller learns only that it didn't work.
        running.reportFault(error);
        return 'unavailable';
      }
    },
  };
}
