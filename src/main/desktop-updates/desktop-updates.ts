import type { DesktopUpdateSnapshot } from '../../bridges/desktop-updates.ts';
import type { DesktopUpdateMode } from '../../domain/settings/vocabularies.ts';
import { Refusal } from '../../shared/refusal.ts';
import { restartArguments } from '../launch-arguments.ts';
import { isRestartBlocked } from '../restart.ts';
import type { Running } from '../running.ts';
import type { Uses } from '../services.ts';
import { launchUpdateInstaller } from './launch-update-installer.ts';
import type { MelvaneDesktopUpdates } from './melvane-desktop-updates.ts';
import { offerUpdate } from './offer-update.ts';
import { openUpdates } from './open-updates.ts';

/** New releases of the application. */
export interface DesktopUpdates {
  /** To be called once the preferences are what they will be. */
  open(): void;
  readonly status: DesktopUpdateSnapshot;
  setMode(mode: DesktopUpdateMode): void;
  /** `manual`: the host asks, so it also happens when automatic checks are off. Null: this build has none. */
  check(manual: boolean): Promise<DesktopUpdateSnapshot | null>;
  download(): Promise<DesktopUpdateSnapshot | null>;
  /** Shows the downloaded file to the host. */
  reveal(): Promise<void>;
  /** Quits, installs and starts again. Refuses while something else has to end first. */
  upgradeNow(): Promise<void>;
  /** The check after the start, with its question to the host. */
  checkAtStart(): Promise<void>;
  readonly canApplyOnQuit: boolean;
  applyOnQuit(): Promise<void>;
  /** Ends a download; what has arrived can still be installed. */
  shutdown(): Promise<void>;
}

const UNAVAILABLE: DesktopUpdateSnapshot = {
  phase: 'unavailable',
  message: 'Update checks are unavailable for this build.',
};

export function createDesktopUpdates(
  running: Running,
  services: Uses<'internetRoom' | 'lanRoom' | 'sessionFiles' | 'underWay'>,
): DesktopUpdates {
  /** Null: not open yet, or its maker has named no place for releases. */
  let updates: MelvaneDesktopUpdates | null = null;
  let upgrading = false;
  const isRestarting = () => services.underWay.has('restart');
  /** What is about to be installed must stay known until the end. */
  const isEnding = () =>
    running.shuttingDown || isRestarting() || (upgrading && updates?.status.phase === 'downloaded');
  const isBlocked = () => isRestartBlocked(services) || services.lanRoom.isHeld;

  const upgrade = async (known: MelvaneDesktopUpdates) => {
    if (isBlocked()) throw new Refusal('End active shows, rooms and imports before upgrading Melvane.');
    const isReady = await known.requestUpgrade();
    // The host may have chosen another mode since then.
    if (!isReady || !known.canApplyOnQuit) {
      throw new Refusal('The upgrade is unavailable. Try checking for updates again.');
    }
    if (running.shuttingDown) return known.cancelUpgrade();
    if (isBlocked()) {
      known.cancelUpgrade();
      throw new Refusal('The upgrade is downloaded. End the current show before restarting.');
    }
    running.restart({
      arguments: null,
      installsUpdate: true,
      restoredShow: null,
      failure: {
        title: 'Upgrade Melvane',
        text: 'The update was not installed, because Melvane could not close in order. Open Melvane again, then choose Upgrade Now in Preferences → Updates & Support.',
      },
    });
  };

  const service: DesktopUpdates = {
    open() {
      updates = openUpdates(running);
    },
    get status() {
      return updates?.status ?? UNAVAILABLE;
    },
    setMode(mode) {
      if (!isRestarting()) updates?.setMode(mode);
    },
    check: async (manual) => (isEnding() ? service.status : (updates?.check(manual) ?? null)),
    download: async () => (isEnding() ? service.status : (updates?.download() ?? null)),
    reveal: async () => updates?.reveal(running.desktop.programs.revealFile),
    async upgradeNow() {
      if (!updates || upgrading || running.shuttingDown) return;
      upgrading = true;
      try {
        await upgrade(updates);
      } finally {
        upgrading = false;
      }
    },
    async checkAtStart() {
      if (!updates || updates.mode === 'off' || running.shuttingDown) return;
      await updates.check(false);
      await offerUpdate(running, updates, service.upgradeNow);
    },
    get canApplyOnQuit() {
      return updates?.canApplyOnQuit ?? false;
    },
    async applyOnQuit() {
      const { application, desktop } = running;
      await updates?.applyOnQuit({
        openInstaller: (path, silentRestart) => launchUpdateInstaller(desktop.programs, path, silentRestart),
        relaunchAppImage: (executable) =>
          application.relaunch({ executable, arguments: restartArguments(application.facts, false) }),
      });
    },
    shutdown: async () => updates?.shutdown(),
  };
  return service;
}
