import type { Application } from '../platform/application.ts';
import type { Refusable } from '../platform/platform.ts';
import type { Services } from './services.ts';
import { startShutdownWaits } from './shutdown-waits.ts';

export interface ShutdownPorts {
  readonly application: Pick<Application, 'quit' | 'exit' | 'showErrorBox'>;
  readonly services: Readonly<Services>;
  /** Null as long as it isn't open. */
  readonly store: { disableRemoteQueue(): void; close(): void } | null;
  /** From here on nothing new may start. */
  markShuttingDown(): void;
  dismissSplash(): void;
  /** Ends every sound, and empties the singer display. */
  silenceWindows(): void;
  closeSingerDisplay(): Promise<void>;
  reportFault(error: unknown): void;
}

export interface OrderedShutdown {
  quitRequested(quit: Refusable): void;
  finalNotice(end: Refusable): void;
}

/**
 * Stops whatever could start new work, waits for those who hold files, sockets or sessions elsewhere, each with a bound
 * of its own, and closes the show last. When one of them didn't end well, the process ends at once with status 1.
 */
export function createOrderedShutdown(ports: ShutdownPorts): OrderedShutdown {
  const { application, services, reportFault } = ports;
  let stage: 'running' | 'waiting' | 'ready' = 'running';
  let mayUpdate = true;
  let storeClosed = false;

  const closeStore = () => {
    if (storeClosed) return;
    storeClosed = true;
    try {
      services.songSources.closeCommunityCatalog();
    } finally {
      ports.store?.close();
    }
  };

  const endCleanly = async () => {
    if (services.temporaryMedia.present) {
      // It holds the files open.
      await ports.closeSingerDisplay();
      await services.temporaryMedia.remove().catch(reportFault);
    }
    if (services.sessionFiles.restorePending) {
      mayUpdate = false;
      await services.sessionFiles.finishRestore(closeStore);
    }
    stage = 'ready';
    application.quit();
  };

  const wait = async (results: Promise<readonly string[]>) => {
    try {
      const unfinished = await results;
      if (unfinished.length === 0) return await endCleanly();
      reportFault(new Error(`The application could not end in order: ${unfinished.join(', ')}.`));
    } catch (error) {
      reportFault(error);
    }
    await services.sessionFiles.discardRestore().catch(reportFault);
    application.exit(1);
  };

  return {
    quitRequested(quit) {
      const stopped = stopStarting(ports);
      if (stage === 'running') {
        const waits = startShutdownWaits(services, stopped, reportFault);
        stage = waits ? 'waiting' : 'ready';
        if (waits) void wait(waits);
      }
      if (stage === 'ready') closeStore();
      else quit.refuse();
    },
    finalNotice(end) {
      const { desktopUpdates } = services;
      if (!mayUpdate || stage !== 'ready' || !desktopUpdates.canApplyOnQuit) return;
      mayUpdate = false;
      end.refuse();
      desktopUpdates
        .applyOnQuit()
        .catch((error: unknown) => {
          reportFault(error);
          return application.showErrorBox(
            'Melvane update could not be opened',
            'You can check again in Preferences → Updates and open the downloaded installer.',
          );
        })
        .catch(reportFault)
        .finally(application.quit);
    },
  };
}

/** What has been told to stop and may need its time. Null: it had nothing to end. */
export interface Stopped {
  readonly presence: Promise<void> | null;
  readonly providers: Promise<void> | null;
  readonly remoteController: Promise<void> | null;
  readonly singerScreens: Promise<void> | null;
}

/** Runs at every request to quit, so each step does no harm when it is repeated. */
function stopStarting(ports: ShutdownPorts): Stopped {
  const { services, reportFault } = ports;
  const step = (work: () => void) => {
    try {
      work();
    } catch (error) {
      reportFault(error);
    }
  };
  const begin = (needed: boolean, work: () => Promise<void>): Promise<void> | null => {
    const begun = Promise.try(work);
    // Whoever waits for it hears of a failure.
    begun.catch(() => {});
    return needed ? begun : null;
  };

  step(ports.dismissSplash);
  const presence = services.localShowPresence.shutdown();
  step(services.showReports.close);
  step(services.showAutomation.close);
  step(services.playbackStart.cancelPending);
  ports.markShuttingDown();
  step(services.videoDownloads.stopBulk);
  step(services.mediaReview.cancel);
  step(services.queueDisplay.close);
  step(ports.silenceWindows);
  const providers = begin(services.karaokeProviders.needsShutdownWait, services.karaokeProviders.shutdown);
  step(services.karaokeProviders.closeAccounts);
  step(services.playbackStart.songEnded);
  step(services.songSources.cancelYouTubeSearch);
  step(services.singerScreens.stopCapture);
  step(services.internetRoom.closeBeacon);
  const remoteController = services.remoteController.running ? begin(true, services.remoteController.stop) : null;
  const singerScreens = begin(!services.singerScreens.serverStopped, services.singerScreens.stopServer);
  const { runningJob } = services.libraryImports;
  if (runningJob) step(() => services.libraryImports.cancel(runningJob));
  step(() => ports.store?.disableRemoteQueue());
  return { presence, providers, remoteController, singerScreens };
}
