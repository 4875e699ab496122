/*
 * Connects the messages of the singer display's page to the services that act on them. Readiness
 * starts up sound and publication, song events go straight to the song's own handler, and keys
 * become playback actions or are passed to the host window. Since nobody on the page waits for an
 * outcome, failures end up in the fault report, a warning to the host or the bumper music's error.
 */
import { displayBridge } from '../../bridges/display-bridge.ts';
import type { HostAction } from '../../bridges/shell.ts';
import type { HostActionResult } from '../../bridges/show.ts';
import { SHORTCUT_ACTIONS } from '../../domain/settings/shortcuts.ts';
import { sentenceOf } from '../../shared/failure.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import type { WindowChannels } from '../window-channels.ts';
import { warnHost } from '../windows/host-warning.ts';
import { stopAutomation } from './show-automation.ts';

export interface DisplayMessagePorts {
  pageReportsReady(): void;
  toggleFullscreen(): void;
  /** Lets the host window do what a key asks for. */
  dispatch(action: HostAction): void;
}

/** What the singer display's page tells. */
export function hearSingerDisplay(
  channels: WindowChannels,
  running: Running,
  services: Uses<
    | 'audienceOutput'
    | 'bumperMusic'
    | 'executeHostCommand'
    | 'playbackStart'
    | 'showAutomation'
    | 'songOnDisplay'
    | 'trackAdjustments'
    | 'transportActions'
  >,
  { pageReportsReady, toggleFullscreen, dispatch }: DisplayMessagePorts,
): void {
  const { reportFault } = running;

  // Starting through a promise catches a synchronous throw as well. The state is published after
  // success and failure alike, so a shown error gets out too.
  const inBackground = (work: () => Promise<void>) => {
    Promise.try(work)
      .catch((error: unknown) => {
        reportFault(error);
        services.bumperMusic.showError(sentenceOf(error) || 'Bumper music could not start.');
      })
      .then(() => services.bumperMusic.publish())
      .catch(reportFault);
  };

  // An answer that says no is told to the host, with a general sentence if it brings no reason; a
  // rejected promise goes only to the fault report.
  const orWarn = (answer: Promise<HostActionResult>) => {
    answer
      .then((result) => {
        if (!result.ok) warnHost(running, result.error || 'The playback action could not finish.', '');
      })
      .catch(reportFault);
  };

  // It asks nothing. Who adds a question reads here that the answer is missing.
  channels.answer('singer display', displayBridge, {});

  channels.hearSingerDisplay(displayBridge.ready, () => {
    if (running.shuttingDown) return;
    pageReportsReady();
    services.trackAdjustments.outputReady();
    services.bumperMusic.displayReady();
    // The output must have been made available before the launch music is tried, and if that fails
    // the music isn't started. The rest of the handler doesn't wait for either.
    inBackground(async () => {
      await services.bumperMusic.setOutputAvailable(true);
      await services.bumperMusic.startAtLaunch();
    });
    running.publishDisplay();
    services.showAutomation.changed();
  });

  channels.hearSingerDisplay(displayBridge.event, services.songOnDisplay.follow);

  channels.hearSingerDisplay(displayBridge.shortcut, (id) => {
    const action = SHORTCUT_ACTIONS.find((known) => known.id === id);
    // The page sends only an id, so it is looked up in the known actions. Unknown ids and actions
    // of other scopes are ignored.
    if (running.shuttingDown || !action || (action.scope !== 'application' && action.scope !== 'player')) return;
    switch (action.id) {
      case 'toggleFullscreen':
        return toggleFullscreen();
      case 'playPause':
        // Play, restart and stop are carried out here directly, without passing through the host
        // window as the default does.
        return orWarn(services.transportActions.playPause(() => true, null));
      case 'previous':
        return orWarn(services.transportActions.restart());
      case 'stop':
        return orWarn(services.executeHostCommand({ type: 'stop' }, false));
      default:
        return dispatch(action.id);
    }
  });

  // Whatever might start sound by itself is halted first, the advance and pending starts included;
  // only then is the bumper output marked unavailable, in the background.
  channels.hearSingerDisplay(displayBridge.bumperDeviceChange, () => {
    services.audienceOutput.clearApplause();
    services.showAutomation.interruptAdvance('The sound outputs changed.');
    stopAutomation(services);
    services.playbackStart.cancelPending();
    inBackground(() => services.bumperMusic.setOutputAvailable(false));
  });
}
