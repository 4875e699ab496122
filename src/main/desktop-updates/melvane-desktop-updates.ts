/*
 * Leads one update from check to installation and publishes each new snapshot on the way. Checks
 * and downloads go through a common runner, which keeps one current job and turns failures into an
 * error snapshot. A download needs the release that a check has found; the installation on quit
 * needs a downloaded, installable one that the mode or a requested upgrade asks for. A change of
 * mode aborts the job and drops the finding, so jobs look at their signal after an await before
 * they write state.
 */
import type { DesktopUpdateSnapshot } from '../../bridges/desktop-updates.ts';
import type { DesktopUpdateMode } from '../../domain/settings/vocabularies.ts';
import { DesktopUpdateError } from './desktop-update-error.ts';
import type { DesktopUpdate, Updater } from './updater.ts';

export interface UpdatePorts {
  /** Null: this build can't update. */
  readonly updater: Updater | null;
  readonly mode: DesktopUpdateMode;
  /** The AppImage that runs; null: it is no AppImage. */
  readonly appImage: string | null;
  publish(snapshot: DesktopUpdateSnapshot): void;
  reportFault(error: unknown): void;
}

export interface InstallerPorts {
  /** `silentRestart`: it asks nothing and starts the application again. */
  openInstaller(path: string, silentRestart: boolean): Promise<void>;
  /** Starts this program when the process has ended. */
  relaunchAppImage(path: string): void;
}

interface Job {
  readonly cancel: AbortController;
  readonly result: Promise<DesktopUpdateSnapshot>;
}

/** What is known of a newer release, and one check or download at a time. */
export class MelvaneDesktopUpdates {
  readonly #ports: UpdatePorts;
  readonly #updater: Updater | null;
  #mode: DesktopUpdateMode;
  #snapshot: DesktopUpdateSnapshot;
  /**
   * What the last finished check found. It outlives a failed download, but the phase 'error' then
   * blocks download and upgrade until another check succeeds.
   */
  #update: DesktopUpdate | null = null;
  /**
   * Lets the quit install in modes other than 'install' too, and decides whether the application
   * is to start again afterwards.
   */
  #upgradeRequested = false;
  #job: Job | null = null;

  constructor(ports: UpdatePorts) {
    this.#ports = ports;
    this.#updater = ports.updater;
    this.#mode = ports.mode;
    this.#snapshot = ports.updater
      ? { phase: 'idle' }
      : { phase: 'unavailable', message: 'Update checks are available in packaged Melvane builds.' };
  }

  get status(): DesktopUpdateSnapshot {
    return this.#snapshot;
  }

  get mode(): DesktopUpdateMode {
    return this.#mode;
  }

  /** Forgets what was found: the next check finds it again, and a file that was downloaded is still there. */
  setMode(mode: DesktopUpdateMode): void {
    // Setting the same mode again must not abort a running job or forget a finding.
    if (mode === this.#mode) return;
    this.#mode = mode;
    this.#updater?.setMode(mode);
    this.#job?.cancel.abort();
    // Dropped at once and not awaited, so a new check can start before the old job has ended. The
    // old one sees its aborted signal and leaves the state alone.
    this.#job = null;
    this.#update = null;
    this.#upgradeRequested = false;
    if (this.#updater) this.#set({ phase: 'idle' });
  }

  async check(manual: boolean): Promise<DesktopUpdateSnapshot> {
    if (!manual && this.#mode === 'off') return this.#snapshot;
    return this.#run(async (updater, signal) => {
      const found = await updater.check(manual, signal);
      // The mode may have changed during the await; writing now would bring back what `setMode`
      // has just forgotten.
      if (signal.aborted) return this.#snapshot;
      this.#update = found.update;
      if (found.update === null) {
        return this.#set({ phase: found.status === 'current' ? 'current' : 'idle' });
      }
      return this.#offer(found.status, found.update);
    });
  }

  async download(): Promise<DesktopUpdateSnapshot> {
    // Held in a constant, because `setMode` can set the field to null while the file arrives.
    const update = this.#update;
    if (!update || this.#snapshot.phase !== 'available') return this.#snapshot;
    return this.#run(async (updater, signal) => {
      await updater.download(update, signal);
      return signal.aborted ? this.#snapshot : this.#offer('downloaded', update);
    });
  }

  async reveal(showInFolder: (path: string) => Promise<void>): Promise<void> {
    if (!this.#updater || !this.#update || this.#snapshot.phase !== 'downloaded') return;
    await showInFolder(await this.#updater.prepareInstall(this.#update, new AbortController().signal));
  }

  get canApplyOnQuit(): boolean {
    const isWanted = this.#mode === 'install' || this.#upgradeRequested;
    return isWanted && this.#snapshot.phase === 'downloaded' && this.#snapshot.installable === true;
  }

  /** Downloads it first where needed. False: there is nothing to install. */
  async requestUpgrade(): Promise<boolean> {
    if (this.#snapshot.phase === 'available' && this.#snapshot.installable) await this.download();
    // The phase is read anew after the download: it is 'downloaded' only if nothing failed and no
    // change of mode came between. While a check runs, the phase is 'checking' and the answer is
    // false at once.
    if (this.#snapshot.phase !== 'downloaded' || !this.#snapshot.installable) return false;
    this.#upgradeRequested = true;
    return true;
  }

  cancelUpgrade(): void {
    this.#upgradeRequested = false;
  }

  async applyOnQuit({ openInstaller, relaunchAppImage }: InstallerPorts): Promise<void> {
    const update = this.#update;
    if (!this.#updater || !update || !this.canApplyOnQuit) return;
    const { appImage } = this.#ports;
    // Nothing keeps this controller, so an installation that has begun can't be cancelled from
    // here.
    const { signal } = new AbortController();
    const { kind } = update.artifact;
    if (kind === 'appimage' && appImage) {
      await this.#updater.applyAppImageUpdate(update, appImage, signal);
      // Without a request the file is replaced and the application stays closed.
      if (this.#upgradeRequested) relaunchAppImage(appImage);
      return;
    }
    // Only an NSIS installer is asked to restart silently; a deb is opened in the ordinary way
    // even after a request.
    await openInstaller(await this.#updater.prepareInstall(update, signal), this.#upgradeRequested && kind === 'nsis');
  }

  /** What was downloaded by now can still be installed. */
  async shutdown(): Promise<void> {
    this.#job?.cancel.abort();
    // A failed job ends in a snapshot too, so this waits for its end without having to catch its
    // error.
    await this.#job?.result;
  }

  /** Whoever asks while a job runs gets its result. It never fails: what went wrong is the snapshot. */
  async #run(action: (updater: Updater, signal: AbortSignal) => Promise<DesktopUpdateSnapshot>) {
    if (!this.#updater) return this.#snapshot;
    if (this.#job) return this.#job.result;
    const cancel = new AbortController();
    const version = this.#update?.version;
    // This phase stands for downloads as well. The version is added once a check has found one, so
    // a download of 2.0.0 shows 'checking' with '2.0.0', and a first check shows no version.
    this.#set({ phase: 'checking', ...(version && { version }) });
    const job: Job = { cancel, result: this.#finish(action(this.#updater, cancel.signal), cancel.signal) };
    this.#job = job;
    try {
      return await job.result;
    } finally {
      // After a change of mode a newer job may stand here already, which the older one must not
      // clear.
      if (this.#job === job) this.#job = null;
    }
  }

  async #finish(work: Promise<DesktopUpdateSnapshot>, signal: AbortSignal): Promise<DesktopUpdateSnapshot> {
    try {
      return await work;
    } catch (error) {
      // An error after an abort is a consequence of the abort, so it is neither reported nor
      // shown.
      if (signal.aborted) return this.#snapshot;
      // Many venues have no internet.
      if (!(error instanceof DesktopUpdateError) || error.code !== 'unavailable') this.#ports.reportFault(error);
      return this.#set({
        phase: 'error',
        message: 'The update could not be checked or verified. Try again later.',
      });
    }
  }

  #offer(phase: 'available' | 'downloaded', { version, artifact }: DesktopUpdate): DesktopUpdateSnapshot {
    // A ZIP has no installer to open: the host gets a message instead, and `canApplyOnQuit` stays
    // false.
    const installable = artifact.kind !== 'zip';
    const message = 'Portable update downloaded. Use Show Download to find and extract the new ZIP.';
    return this.#set({ phase, version, installable, ...(phase === 'downloaded' && !installable && { message }) });
  }

  #set(snapshot: DesktopUpdateSnapshot): DesktopUpdateSnapshot {
    // Stored before it is published, so whoever reads `status` on hearing of it sees the new one.
    this.#snapshot = snapshot;
    this.#ports.publish(snapshot);
    return snapshot;
  }
}
