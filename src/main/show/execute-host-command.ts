/*
 * Carries out one wish of the host and answers with a result the window can show. Start and resume
 * go to `playbackStart` as a whole; the other commands pass the checks that concern them and end
 * in `running.perform`. Refusals are returned, not thrown.
 */
import type { HostCommand } from '../../bridges/host-command.ts';
import type { HostActionResult } from '../../bridges/show.ts';
import type { CommandOf } from '../../domain/show/commands.ts';
import { byId } from '../../domain/show/keyed-lists.ts';
import { stopAutomation } from '../playback/show-automation.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { refused } from './failure-answer.ts';

type Wish = HostCommand | CommandOf<'stage'>;

/** `byTransport`: an action of the transport controls asks, which may do so while it runs. */
export type ExecuteHostCommand = (command: Wish, byTransport: boolean) => Promise<HostActionResult>;

/** What the host's wish needs around it: checks that the rules can't make, and whatever has to stop first. */
export function createHostCommands(
  running: Running,
  services: Uses<
    | 'bumperMusic'
    | 'localShowPresence'
    | 'mediaReview'
    | 'playbackStart'
    | 'showAutomation'
    | 'songSources'
    | 'underWay'
  >,
): ExecuteHostCommand {
  const perform = (command: Exclude<Wish, { readonly type: 'start' | 'resume' }>): HostActionResult => {
    const outcome = running.perform(command, 'host');
    return outcome.ok ? { ok: true } : refused(outcome.message);
  };

  // Stop with no track playing: it ends the local show presence and the bumper audio and never
  // reaches `running.perform`. The presence ends first, and stays ended when the audio fails to
  // stop.
  const stopSilence = async (): Promise<HostActionResult> => {
    services.localShowPresence.stopShow();
    try {
      await services.bumperMusic.stop();
    } catch (error) {
      running.reportFault(error);
      return refused('Bumper audio did not confirm stopping. Check the audio output.');
    }
    services.bumperMusic.publish();
    return { ok: true };
  };

  return async (command, byTransport) => {
    const { playbackStart, mediaReview, underWay } = services;
    if (running.shuttingDown) return refused('The application is closing.');
    switch (command.type) {
      case 'start':
        return playbackStart.start();
      case 'resume':
        return playbackStart.resume();
      case 'pause':
      case 'stop':
      case 'release':
        // No return follows for pause, release or a stop during playback: they leave the switch
        // and go on to the checks below. Automation has ended by then, even if a release is
        // refused there.
        stopAutomation(services);
        playbackStart.cancelPending();
        if (command.type === 'stop' && !running.state.playback) return stopSilence();
    }
    if (command.type === 'skip' || command.type === 'stage' || command.type === 'release') {
      // A playback transition holds back everyone. A transport action holds back only others: its
      // own skip comes with `byTransport` true, and would otherwise be refused because of itself.
      if (underWay.has('playbackTransition') || (underWay.has('transportAction') && !byTransport)) {
        return refused('Wait for the current playback transition to finish.');
      }
    }
    if (command.type === 'request' || command.type === 'editRequest') {
      // Taken before the checks, which wait. If either value differs afterwards, another show is
      // in place, and the request would land in the wrong one.
      const { showId, hostEpoch } = running.state;
      const source = byId.find(running.state.versions, command.versionId)?.source;
      // Only YouTube songs need this wait. A version the show doesn't know has no source and goes
      // straight to `refusalToQueue`.
      if (source?.provider === 'youtube') await services.songSources.ownFilesChecked(source.videoId);
      const error = await mediaReview.refusalToQueue(command.versionId);
      if (error) return refused(error);
      if (showId !== running.state.showId || hostEpoch !== running.state.hostEpoch) {
        return refused('The show changed. Add the song again in the current show.');
      }
    }
    // Nothing is awaited between the last check and this call, so the show can't change in
    // between.
    return perform(command);
  };
}
