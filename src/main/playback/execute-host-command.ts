/*
 * Takes one command from the host, clears away what would get in its way, and hands it to the
 * show's rules. Start and resume go to the playback service instead and return from there.
 * Refusals come back as an answer with a sentence for the host, not as an exception, where the
 * causes are foreseen here.
 */
import type { HostCommand } from '../../bridges/host-command.ts';
import type { HostActionResult } from '../../bridges/show.ts';
import type { Running } from '../running.ts';
import type { Services } from '../services.ts';

const WAIT = 'Wait for the current playback transition to finish.';

export type ExecuteHostCommand = (command: HostCommand) => Promise<HostActionResult>;

/** What the host's wish needs around it: checks that the rules can't make, and whatever has to stop first. */
export function createHostCommands(running: Running, services: Readonly<Services>): ExecuteHostCommand {
  const perform = (command: Exclude<HostCommand, { readonly type: 'start' | 'resume' }>): HostActionResult => {
    const outcome = running.perform(command, 'host');
    return outcome.ok ? { ok: true } : { ok: false, error: outcome.message };
  };

  // Used for Stop when no song is active. If the bumper music can't be stopped the host is told
  // so, and nothing is published.
  const stopSilence = async (): Promise<HostActionResult> => {
    services.localShowPresence.stopShow();
    try {
      await services.bumperMusic.stop();
    } catch (error) {
      running.reportFault(error);
      return { ok: false, error: 'Bumper audio did not confirm stopping. Check the audio output.' };
    }
    services.bumperMusic.publish();
    return { ok: true };
  };

  return async (command) => {
    const { showAutomation, playbackStart, bumperMusic, mediaReview } = services;
    if (running.shuttingDown) return { ok: false, error: 'The application is closing.' };
    switch (command.type) {
      case 'start':
        return playbackStart.start();
      case 'resume':
        return playbackStart.resume();
      case 'pause':
      case 'stop':
      case 'release':
        // Automatic and pending starts are called off before the rules are asked, or a song could
        // still begin after the host's Pause or Stop.
        showAutomation.cancelAdvance();
        showAutomation.cancelBumper();
        bumperMusic.skipLaunch();
        playbackStart.cancelPending();
        if (command.type === 'stop' && !running.state.playback) return stopSilence();
    }
    if (command.type === 'skip' || command.type === 'stage' || command.type === 'release') {
      // Pause and Stop are not held up by a transition, but release is, even though it has just
      // cancelled what was pending.
      if (playbackStart.inTransition || playbackStart.transportBusy) return { ok: false, error: WAIT };
    }
    if (command.type === 'request' || command.type === 'editRequest') {
      // Remembered before the wait: a review may last long enough for another show to take over,
      // and the song must not land in that one's queue.
      const { showId, hostEpoch } = running.state;
      const error = await mediaReview.refusalToQueue(command.versionId);
      if (error) return { ok: false, error };
      if (showId !== running.state.showId || hostEpoch !== running.state.hostEpoch) {
        return { ok: false, error: 'The show changed. Add the song again in the current show.' };
      }
    }
    return perform(command);
  };
}
