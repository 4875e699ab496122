import type { Application } from '../platform/application.ts';
import type { Refusable } from '../platform/platform.ts';
import { endServices } from './end-services.ts';
import type { Restart } from './restart.ts';
import type { Services } from './services.ts';

export interface ShutdownPorts {
  readonly application: Pick<Application, 'quit' | 'exit' | 'relaunch' | 'showErrorBox'>;
  readonly services: Readonly<Services>;
  /** Null as long as it isn't open. */
  readonly store: { disableRemoteQueue(): void; close(): void } | null;
  /** From here on nothing new may start. */
  markShuttingDown(): void;
  dismissSplash(): void;
  /** A service that asked the host something goes on as if the host had pressed Cancel. */
  cancelDialogs(): void;
  /** Ends every sound, and empties the singer display. */
  silenceWindows(): void;
  closeSingerDisplay(): Promise<void>;
  reportFault(error: unknown): void;
}

export interface OrderedShutdown {
  /** Quits as soon as the calling handler has answered its page. Not to be called while the application is closing. */
  restart(restart: Restart): void;
  quitRequested(quit: Refusable): void;
  finalNotice(end: Refusable): void;
}

/**
 * Stops whatever could start new work, waits for those who hold files, sockets or sessions elsewhere, each with a bound
 * of its own, and closes the show last. When one of them didn't end well, the process ends at once with status 1.
 */
export function createOrderedShutdown(ports: ShutdownPorts): OrderedShutdown {
  const { application, services, reportFault } = ports;
  let stage: 'running' | 'waiting' | 'ready' | 'updated' = 'running';
  let restart: Restart | null = null;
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

  const endInOrder = async () => {
    const ending = endServices(services, reportFault);
    ports.store?.disableRemoteQueue();
    const unfinished = await ending;
    if (unfinished.length > 0) throw new Error(`The application could not end in order: ${unfinished.join(', ')}.`);
    if (services.mediaFolders.hasTemporary) {
      // It holds the files open.
      await ports.closeSingerDisplay();
      await services.mediaFolders.removeTemporary().catch(reportFault);
    }
    await restart?.restoredShow?.install(closeStore);
    closeStore();
  };

  const end = async () => {
    try {
      await endInOrder();
    } catch (error) {
      reportFault(error);
      await restart?.restoredShow?.discard().catch(reportFault);
      if (restart) await application.showErrorBox(restart.failure.title, restart.failure.text).catch(reportFault);
      return application.exit(1);
    }
    if (restart?.arguments) application.relaunch({ executable: null, arguments: restart.arguments });
    stage = 'ready';
    application.quit();
  };

  return {
    restart(next) {
      restart = next;
      services.underWay.begin('restart');
      setImmediate(application.quit);
    },
    quitRequested(quit) {
      if (stage === 'ready' || stage === 'updated') return;
      quit.refuse();
      if (stage === 'waiting') return;
      stage = 'waiting';
      for (const step of [ports.markShuttingDown, ports.dismissSplash, ports.cancelDialogs, ports.silenceWindows]) {
        try {
          step();
        } catch (error) {
          reportFault(error);
        }
      }
      void end();
    },
    finalNotice(notice) {
      const { desktopUpdates } = services;
      const mayUpdate = restart?.installsUpdate ?? true;
      if (!mayUpdate || stage !== 'ready' || !desktopUpdates.canApplyOnQuit) return;
      stage = 'updated';
      notice.refuse();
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
