/*
 * Wires the application together and takes it from its first steps to a running show, or to an
 * error box. Services, entrance and shutdown are made first and share `parts`, which is filled in
 * along the way. Only then are launches heard and the start awaited, so a quit request or a second
 * launch during the start already finds its handler.
 */
import { showFailedStart } from './failed-start.ts';
import type { FirstSteps } from './first-steps.ts';
import { AFTER_RESTORE_SWITCH, hasSwitch, launchSession, parseLaunchIntent } from './launch-arguments.ts';
import { createSongFileCheck } from './media/check-song-file.ts';
import { createOrderedShutdown } from './ordered-shutdown.ts';
import { createRunning, noParts } from './running-parts.ts';
import { createServices } from './services.ts';
import { silenceWindows } from './silence-windows.ts';
import { startShow } from './start-show.ts';
import { createHostEntrance } from './windows/host-entrance.ts';

export async function launch(first: FirstSteps): Promise<void> {
  const { application } = first;
  const { facts } = application;
  const isAfterRestore = hasSwitch(facts.arguments, AFTER_RESTORE_SWITCH);

  const parts = noParts();
  const running = createRunning(application, first.profileFolder, parts);
  const services = createServices(running, createSongFileCheck());
  parts.services = services;
  // After a restore the session argument is ignored.
  const entrance = createHostEntrance(running, services, {
    action: parseLaunchIntent(facts.arguments),
    session: isAfterRestore ? null : launchSession(facts),
  });
  parts.entrance = entrance;

  const shutdown = createOrderedShutdown({
    application,
    services,
    // A getter, because `parts.store` must be read when the shutdown needs it: nothing here has
    // set it yet.
    get store() {
      return parts.store;
    },
    markShuttingDown() {
      parts.shuttingDown = true;
    },
    dismissSplash: entrance.dismissSplash,
    cancelDialogs: () => parts.desktop?.cancelDialogs(),
    silenceWindows: () => silenceWindows(parts, running),
    closeSingerDisplay: async () => running.singerDisplay?.destroy(),
    reportFault: running.reportFault,
  });
  parts.restart = shutdown.restart;
  application.quitRequested.subscribe(shutdown.quitRequested);
  application.finalNotice.subscribe(shutdown.finalNotice);

  // Launches kept from the first steps are replayed inside this call, so the entrance must exist
  // by now.
  first.hearLaunches((launch) => {
    if (running.shuttingDown) return launch.refuse();
    const session = launchSession(launch);
    const action = parseLaunchIntent(launch.arguments);
    if (session) entrance.openSession(session);
    else if (action) entrance.dispatch(action);
    else entrance.bringForward();
  });

  try {
    await first.claimed;
    await startShow(first, running, parts, services, entrance, isAfterRestore);
  } catch (error) {
    // An error that comes up while the application is ending isn't shown as a failed start.
    if (running.shuttingDown) return;
    process.exitCode = 1;
    entrance.dismissSplash();
    parts.diagnostics?.record('startup-failed');
    console.error('Unable to start application:', error);
    // A failure to show the message is only reported, so that `quit` is still reached.
    await showFailedStart(first, error).catch(running.reportFault);
    application.quit();
  }
}
